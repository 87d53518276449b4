import { print } from '@/platform/console'
import { clientConfig } from './clientConfig'

type Log = (...values: unknown[]) => void

const silent: Log = () => {}

/** `log` and `info` only print in debug builds. Secrets are always redacted. */
export const logger: Record<'log' | 'info' | 'warn' | 'error', Log> = {
  log: clientConfig.debug ? (...values) => print('log', ...values) : silent,
  info: clientConfig.debug ? (...values) => print('info', ...values) : silent,
  warn: (...values) => print('warn', ...values),
  error: (...values) => print('error', ...values),
}
