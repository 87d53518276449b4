/** A name that somebody is typing: "@小" at the end of what stands before the caret. */
const TYPED = /(?:^|\s)([@#])([^\s@#]{0,29})$/

export interface TypedName {
  sign: '@' | '#'
  /** Without the sign. */
  name: string
}

export function typedNameIn(textBeforeCaret: string): TypedName | undefined {
  const [, sign, name] = TYPED.exec(textBeforeCaret) ?? []
  return sign ? { sign: sign as TypedName['sign'], name } : undefined
}
