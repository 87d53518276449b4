/**
 * What every failing platform call rejects with: `errMsg` is "<operation>:fail <reason>", in English.
 * It never carries a `code`: the app reads a `code` as "the server answered and the user has been told".
 */
export class PlatformError extends Error {
  readonly errMsg: string

  constructor(operation: string, reason: string) {
    const text = `${operation}:fail ${reason}`
    super(text)
    this.name = 'PlatformError'
    this.errMsg = text
  }
}
