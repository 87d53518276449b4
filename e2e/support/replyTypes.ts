import { readdirSync } from 'node:fs'
import { relative } from 'node:path'
import ts from 'typescript'

/** Reads from the source code which data the app expects from each endpoint, and which data the server sends. */

export interface Endpoint {
  /** Such as "GET /open/api/activity/detail/*"; "*" stands for a value. */
  name: string
  /** Several if the code returns different records. */
  data: ts.Type[]
  /** "src/api/activity.ts:214" */
  place: string
}

const REQUESTS: Record<string, string> = {
  'http.get': 'GET',
  'http.post': 'POST',
  'http.postJson': 'POST',
  'http.delete': 'DELETE',
  postOnce: 'POST',
}
const ROUTE = /^app\.(get|post|delete)$/

function sourceFiles(folder: string): string[] {
  const names = readdirSync(folder, { recursive: true, encoding: 'utf8' })
  return names.filter((name) => /(?<!\.test)\.ts$/.test(name)).map((name) => `${folder}/${name}`)
}

export function readEndpoints() {
  const config = ts.getParsedCommandLineOfConfigFile(
    'tsconfig.node.json',
    {},
    { ...ts.sys, onUnRecoverableConfigFileDiagnostic() {} },
  )!
  const program = ts.createProgram(
    [...sourceFiles('src/api'), ...sourceFiles('server/routes')],
    config.options,
  )
  const checker = program.getTypeChecker()
  const expected: Endpoint[] = []
  const sent: Endpoint[] = []

  const read = (node: ts.Node, file: ts.SourceFile): void => {
    ts.forEachChild(node, (child) => read(child, file))
    if (!ts.isCallExpression(node)) return

    const called = node.expression.getText(file)
    const line = file.getLineAndCharacterOfPosition(node.getStart(file)).line + 1
    const place = `${relative('', file.fileName)}:${line}`
    const add = (list: Endpoint[], method: string, data: ts.Type[]) => {
      for (const path of pathsOf(node.arguments[0], checker).filter((text) => text !== '*'))
        list.push({ name: `${method} ${path.replace(/(?<=\w)\*$/, '')}`, data, place }) // a value at the end is a query
    }
    const [, method] = ROUTE.exec(called) ?? []
    if (method) {
      add(sent, method.toUpperCase(), repliesOf(node.arguments.at(-1)!, checker))
    } else if (Object.hasOwn(REQUESTS, called) && node.typeArguments) {
      add(expected, REQUESTS[called], [checker.getTypeFromTypeNode(node.typeArguments[0])])
    }
  }
  for (const file of program.getSourceFiles()) if (!file.fileName.includes('node_modules')) read(file, file)
  return { checker, expected, sent }
}

/** TypeScript would merge the returned types, and drop fields that only some of them have. */
function repliesOf(handler: ts.Node, checker: ts.TypeChecker): ts.Type[] {
  if (!ts.isArrowFunction(handler)) {
    const [call] = checker.getTypeAtLocation(handler).getCallSignatures()
    return [dataOf(call.getReturnType(), checker)]
  }
  const returned: ts.Expression[] = []
  const collect = (node: ts.Node): void => {
    if (ts.isConditionalExpression(node)) [node.whenTrue, node.whenFalse].forEach(collect)
    else if (ts.isReturnStatement(node)) {
      if (node.expression) collect(node.expression)
    } else if (ts.isExpression(node)) returned.push(node)
    else if (!ts.isFunctionLike(node))
      ts.forEachChild(node, (child) => {
        if (!ts.isExpression(child)) collect(child)
      })
  }
  collect(handler.body)
  return returned.length
    ? returned.map((node) => dataOf(checker.getTypeAtLocation(node), checker))
    : [checker.getVoidType()]
}

/** The data within a promise, or within a reply with a message or further fields. */
function dataOf(type: ts.Type, checker: ts.TypeChecker): ts.Type {
  const reply = checker.getAwaitedType(type)!
  if (reply.symbol?.name !== 'RawReply') return reply

  const body = checker.getTypeOfSymbol(reply.getProperty('body')!)
  const data = body.getProperty('data')
  return data ? checker.getNonNullableType(checker.getTypeOfSymbol(data)) : body
}

/** All values that a path can have, also in a loop over several paths. */
function pathsOf(node: ts.Expression, checker: ts.TypeChecker): string[] {
  if (ts.isStringLiteralLike(node)) return [node.text.replace(/:\w+/g, '*')]
  if (ts.isTemplateExpression(node))
    return node.templateSpans.reduce(
      (starts, { expression, literal }) =>
        starts.flatMap((start) => pathsOf(expression, checker).map((value) => start + value + literal.text)),
      [node.head.text],
    )

  const type = checker.getTypeAtLocation(node)
  const values = type.isUnion() ? type.types : [type]
  if (values.every((value) => value.isStringLiteral()))
    return values.map((value) => (value as ts.StringLiteralType).value)

  const variable = checker.getSymbolAtLocation(node)?.valueDeclaration
  const loop = variable && ts.findAncestor(variable, ts.isForOfStatement)
  return loop ? textsIn(loop.expression, checker) : ['*']
}

/** The texts of an array, or the keys in `Object.entries(…)`. */
function textsIn(list: ts.Expression, checker: ts.TypeChecker): string[] {
  if (ts.isArrayLiteralExpression(list)) return list.elements.flatMap((element) => pathsOf(element, checker))
  if (ts.isCallExpression(list)) return textsIn(list.arguments[0], checker)
  if (ts.isObjectLiteralExpression(list)) return list.properties.map(({ name }) => name!.getText())

  const variable = checker.getSymbolAtLocation(list)?.valueDeclaration as ts.VariableDeclaration
  return textsIn(variable.initializer!, checker)
}
