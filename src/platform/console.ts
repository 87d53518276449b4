const SECRET_KEY =
  /password|passwd|pwd|token|authorization|cookie|sms.?code|captcha|verify.?code|phone|mobile|secret|id.?card|(card|cert).?no/i

const KEY_IN_TEXT = `[\\w.-]*(?:${SECRET_KEY.source})[\\w.-]*`

/** `key=…` in URLs, also URL-encoded. */
const SECRET_IN_QUERY = new RegExp(`(${KEY_IN_TEXT}(?:=|%(?:25)*3D))[^&#\\s"']+`, 'gi')
/** `"key":…` in JSON, also when the text was truncated. */
const SECRET_IN_JSON = new RegExp(`("${KEY_IN_TEXT}"\\s*:\\s*)(?:"(?:[^"\\\\]|\\\\.)*"?|[^\\s",}\\]]+)`, 'gi')
/** A login code. Error codes are sent under the same key, `code`, but as numbers. */
const LOGIN_CODE = /\b(code(?:=|"\s*:\s*"))\d{4,8}(?!\d)/gi
const PHONE_NUMBER = /(?<!\d)1[3-9]\d{9}(?!\d)/g

/** Logs to the browser's console, in every build, with secrets redacted. */
export function print(level: 'log' | 'info' | 'warn' | 'error', ...values: unknown[]): void {
  console[level](...values.map((value) => redact(value)))
}

/** Passes unhandled promise rejections to `listener`, instead of the browser's own report. */
export function onUnhandledRejection(listener: (reason: unknown) => void): void {
  window.addEventListener('unhandledrejection', (event) => {
    event.preventDefault()
    listener(event.reason)
  })
}

/** Returns a copy with "***" instead of passwords, tokens, login codes, phone numbers and the like, at any depth. */
export function redact(value: unknown, ancestors: unknown[] = []): unknown {
  if (typeof value === 'string') return redactText(value)
  if (typeof value === 'number') return redactText(`${value}`) === `${value}` ? value : '***'
  if (typeof value !== 'object' || value === null) return value
  if (value instanceof Error) return redactText(describe(value))
  if (ancestors.includes(value)) return '[circular]'

  const path = [...ancestors, value]
  if (Array.isArray(value)) return value.map((item) => redact(item, path))
  if (!isRecord(value)) return Object.prototype.toString.call(value)
  return Object.fromEntries(
    Object.entries(value).map(([key, item]) => [key, isSecret(key, item) ? '***' : redact(item, path)]),
  )
}

function isSecret(key: string, value: unknown): boolean {
  return SECRET_KEY.test(key) || (key === 'code' && typeof value === 'string')
}

function redactText(text: string): string {
  return text
    .replace(SECRET_IN_QUERY, '$1***')
    .replace(SECRET_IN_JSON, '$1"***"')
    .replace(LOGIN_CODE, '$1***')
    .replace(PHONE_NUMBER, '***')
}

/**
 * An error as text, without its other fields, which may hold a whole reply. Only some browsers begin `stack`
 * with the message.
 */
function describe(error: Error): string {
  const title = `${error.name}: ${error.message}`
  return error.stack?.startsWith(title) ? error.stack : `${title}\n${error.stack ?? ''}`.trim()
}

function isRecord(value: object): value is Record<string, unknown> {
  const prototype = Object.getPrototypeOf(value)
  return prototype === Object.prototype || prototype === null
}
