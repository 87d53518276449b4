/**
 * The error of all platform calls: `errMsg` is "<operation>:fail <reason>", in English. Except for
 * `InstallError`, it has no `code`, which would mean that the server answered and the user has been told.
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
