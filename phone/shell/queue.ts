/**
 * One queue for all that pages ask of the phone. Each job is a task of its own, so a page that closes itself still
 * finishes its running script, and what it sent before arrives in order.
 */
const jobs: (() => void)[] = []
const bell = new MessageChannel()
bell.port1.onmessage = () => {
  try {
    jobs.shift()?.()
  } catch (error) {
    console.error(error)
  }
}

export function later(job: () => void) {
  jobs.push(job)
  bell.port2.postMessage(0)
}
