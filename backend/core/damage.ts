/** What the person at the machine is told of a damaged data file; nothing for any other error. */
export function damageOf(error: unknown, file: string) {
  const { code } = ((error as Error).cause ?? error) as { code?: unknown }
  if (!/^SQLITE_(CORRUPT|NOTADB|IOERR\w*_READ)/.test(String(code))) return undefined
  // Its journal goes with it, and nothing goes before the copy is there. What root copies would be root's alone.
  return `The data file ${file} is damaged. Stop the system, put the latest copy in its place, and start it again.
In the project's folder: cp farm-copy.db new.db && chown --reference='${file}' new.db && former=$(date +former-%F-%H%M%S) && mkdir $former && mv '${file}'* $former && mv new.db '${file}'`
}
