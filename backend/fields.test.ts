/*
 * Loads the backend into the TypeScript compiler and fails when a field declared in the contract
 * is never read by it. A first walk over the backend notes which declarations are read and which
 * are handed on to a field of another type. A second walk over the contract reports the fields
 * that neither are read nor lead to one that is. The first walk has to be complete before `isRead`
 * can answer.
 */
import { join } from 'node:path'
import ts from 'typescript'
import { expect, it } from 'vitest'

/** Fields of requests that no handler reads. The compiler knows which of many equal names is meant. */
function unreadFields() {
  const root = join(import.meta.dirname, '..')
  const { config } = ts.readConfigFile(join(root, 'tsconfig.json'), ts.sys.readFile)
  const { options } = ts.parseJsonConfigFileContent(config, ts.sys, root)
  // Only files that services.ts imports, directly or through others, are part of the program, both
  // for reads and for fields.
  const program = ts.createProgram([join(root, 'backend/services.ts')], options)
  const types = program.getTypeChecker()
  const filesOf = (folder: string) =>
    program.getSourceFiles().filter(({ fileName }) => fileName.startsWith(join(root, folder)))

  const read = new Set<ts.Declaration>()
  const note = (record: ts.Node, name: string) =>
    types
      .getPropertyOfType(types.getTypeAtLocation(record), name)
      ?.declarations?.forEach(field => read.add(field))

  /** A function has types of its own for what it takes: then its fields are the ones that are read. */
  const takenAs = new Map<ts.Declaration, Set<ts.Declaration>>()
  // Links each field of the given type to the field of the same name in the taken type, then goes
  // down into their own types; arrays are compared by their elements.
  function hand(given: ts.Type, taken: ts.Type) {
    const lists = [given, taken].map(type => types.isArrayType(type) && type.getNumberIndexType())
    if (lists[0] && lists[1]) return hand(lists[0], lists[1])
    // Such as a statement with named values.
    const takesAll = taken.flags & (ts.TypeFlags.Any | ts.TypeFlags.Unknown)
    for (const field of given.getProperties()) {
      const [declared] = field.declarations ?? []
      const own = types.getPropertyOfType(taken, field.name)
      const [ownDeclared] = own?.declarations ?? []
      if (takesAll) read.add(declared)
      if (!own || !ownDeclared || declared === ownDeclared) continue
      if (!takenAs.has(declared)) takenAs.set(declared, new Set())
      // A pair that is already linked ends the descent, or types that contain themselves would
      // recurse forever.
      if (takenAs.get(declared)!.has(ownDeclared)) continue
      takenAs.get(declared)!.add(ownDeclared)
      hand(types.getTypeOfSymbol(field), types.getTypeOfSymbol(own))
    }
  }

  function look(node: ts.Node) {
    if (ts.isPropertyAccessExpression(node)) note(node.expression, node.name.text)
    // In `{ a: b }` the field is `a`, the propertyName; in plain `{ a }` there is only the name.
    if (ts.isBindingElement(node)) note(node.parent, (node.propertyName ?? node.name).getText())
    if (ts.isElementAccessExpression(node)) {
      // A key typed as a union, such as 'a' | 'b', counts as a read of both fields.
      const key = types.getTypeAtLocation(node.argumentExpression)
      for (const name of key.isUnion() ? key.types : [key])
        if (name.isStringLiteral()) note(node.expression, name.value)
    }
    if (ts.isCallExpression(node))
      for (const argument of node.arguments) {
        const taken = types.getContextualType(argument)
        if (taken) hand(types.getTypeAtLocation(argument), taken)
      }
    ts.forEachChild(node, look)
  }
  filesOf('backend/').forEach(look)

  // Follows the links: if `a` is handed on as `b` and `b` is read, `a` is read as well. `before`
  // holds the path so far, so that two types handed to each other don't loop.
  const isRead = (field: ts.Declaration, before: ts.Declaration[] = []): boolean =>
    read.has(field) ||
    [...(takenAs.get(field) ?? [])].some(own => !before.includes(own) && isRead(own, [...before, field]))
  const unread: string[] = []
  function collect(node: ts.Node) {
    // A property is a field when the type of its value has a `static` member.
    const isField =
      ts.isPropertyAssignment(node) && types.getTypeAtLocation(node.initializer).getProperty('static')
    if (isField && !node.initializer.getText().startsWith('Maybe(') && !isRead(node))
      unread.push(`${node.name.getText()} in ${node.getSourceFile().fileName.split('/').pop()}`)
    ts.forEachChild(node, collect)
  }
  filesOf('contract/')
    .filter(({ fileName }) => !/(action|fields)\.ts$/.test(fileName))
    .forEach(collect)
  return unread
}

// Half of the code is compiled for it.
it('what a form has to send is looked at, so that no field is forgotten', { timeout: 90_000 }, () => {
  expect(unreadFields()).toEqual([])
})
