// @vitest-environment node
import ts from 'typescript'
import { expect, test } from 'vitest'
import { readEndpoints } from './support/replyTypes.ts'

/** Optional fields that only other servers send, or that the app adds itself. */
const NOT_COMPARED = [
  ...fields('RowPost', 'othername summary username business2 zuozhe userId userid reviewcount collect'),
  ...fields('OwnListItem', 'targetId img productType time activityTime address avatars goingCount'),
  ...fields('LoggedInUser', 'userid uid id imgurl mobile'),
  ...fields('ActivityDetail', 'addcode maxCount detailImages'),
  ...fields('ExpoHistoryItem', 'addtime playCount'),
  ...fields('TicketRecord', 'statusText'),
  ...fields('ChoiceNode', 'isSub'),
]

/**
 * Gives names in the form that `nameOf` builds: `fields('ChoiceNode', 'isSub')` returns
 * `['ChoiceNode.isSub']`.
 */
function fields(record: string, names: string): string[] {
  return names.split(' ').map((name) => `${record}.${name}`)
}

/**
 * Stops the descent into types that contain themselves. Records are compared down to paths of six
 * names, such as `data.a.b.c.d.e`; `[]` doesn't count as a name.
 */
const MAX_DEPTH = 6
const { Null, Undefined, Void, Any, Unknown, Object: Record, Intersection } = ts.TypeFlags
const has = (type: ts.Type, flags: ts.TypeFlags) => Boolean(type.flags & flags)

const { checker, expected, sent } = readEndpoints()
/** Optional fields of the app's types, and whether any endpoint sends them: not all replies contain all of them. */
const optionalFields = new Map<string, boolean>()

const canBeMissing = (type: ts.Type) =>
  (type.isUnion() ? type.types : [type]).some((member) => has(member, Null | Undefined | Void))
const membersOf = (type: ts.Type) =>
  (type.isUnion() ? type.types : [type]).filter((member) => !has(member, Null | Undefined | Void))
const rowsOf = (types: ts.Type[]) =>
  types.filter(checker.isArrayType).map((list) => checker.getTypeArguments(list as ts.TypeReference)[0])
/**
 * Arrays are objects to the compiler too, so they are excluded here and compared by their rows.
 */
const isRecord = (type: ts.Type) =>
  !checker.isArrayType(type) && has(type, Record | Intersection) && type.getProperties().length > 0

/** Lists what the app expects and the server doesn't send. `sentTypes` are alternatives, such as two kinds of records. */
function differences(expectedType: ts.Type, sentTypes: ts.Type[], path = 'data'): string[] {
  const [wanted, given] = [membersOf(expectedType), sentTypes.flatMap(membersOf)]
  // `any` can be assigned to nearly every type, so an untyped reply would otherwise pass
  // unnoticed.
  if (path === 'data' && sentTypes.some((type) => has(type, Any | Unknown)))
    return ['the server has no type for it']
  // A value counts as missing only if every alternative allows it, so one kind of record may lack
  // what another has.
  if (sentTypes.every(canBeMissing)) {
    if (!canBeMissing(expectedType)) return [`${path} can be missing`]
    if (!given.length) return []
  }
  const [row] = rowsOf(wanted)
  const rows = rowsOf(given)
  if (row && rows.length) return differences(row, rows, `${path}[]`)

  const record = wanted.find(isRecord)
  const records = given.filter(isRecord)
  if (record && records.length)
    return path.split('.').length > MAX_DEPTH
      ? []
      : record.getProperties().flatMap((field) => compareField(field, records, `${path}.${field.name}`))

  const fits = sentTypes.some((type) => checker.isTypeAssignableTo(type, expectedType))
  return fits ? [] : [`${path} is ${sentTypes.map((type) => checker.typeToString(type)).join(' or ')}`]
}

function compareField(field: ts.Symbol, records: ts.Type[], path: string): string[] {
  // Records without the field drop out here. A required field is reported only if none of the
  // alternatives has it.
  const fields = records.flatMap((record) => record.getProperty(field.name) ?? [])
  if (field.flags & ts.SymbolFlags.Optional) {
    // Once a reply has been found to contain the field, later replies without it don't reset the
    // entry.
    optionalFields.set(nameOf(field), optionalFields.get(nameOf(field)) || fields.length > 0)
  } else if (!fields.length) return [`${path} is missing`]
  return fields.length
    ? differences(checker.getTypeOfSymbol(field), fields.map(checker.getTypeOfSymbol), path)
    : []
}

/** Such as "Post.duration". */
function nameOf(field: ts.Symbol): string {
  // Searches upwards for the nearest named type, so a field of an inline object is listed under
  // the type around it.
  const isNamed = (node: ts.Node) => ts.isInterfaceDeclaration(node) || ts.isTypeAliasDeclaration(node)
  return `${ts.findAncestor(field.declarations?.[0], isNamed)?.name.text}.${field.name}`
}

test('the server sends what the app reads', () => {
  const problems = expected.flatMap(({ name, data: [data], place }) => {
    const routes = sent.filter((route) => route.name === name)
    // If the app expects no data from an existing route, whatever the server sends is fine.
    if (routes.length && !membersOf(data).length) return []

    const replies = routes.flatMap((route) => route.data)
    const found = routes.length ? differences(data, replies) : ['the server has no such path']
    return found.map((problem) => `${name} (${place}): ${problem}`)
  })
  // Has to run after the comparisons above, which fill the map. Problems are collected, so that
  // one run lists them all.
  for (const [name, isSent] of optionalFields)
    if (!isSent && !NOT_COMPARED.includes(name)) problems.push(`No reply contains ${name}`)
  expect(problems).toEqual([])
})
