import type { Context } from '../context'

/** What the operator has set under `key`. */
export function config<Value>({ db }: Context, key: string): Value | undefined {
  const value = db.value<string>('SELECT value FROM config WHERE key = ?', key)
  return value === undefined ? undefined : (JSON.parse(value) as Value)
}
