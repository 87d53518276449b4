import type { Context } from '../context'

/** Reads a value from the `config` table. */
export function config<Value>({ db }: Pick<Context, 'db'>, key: string): Value | undefined {
  const value = db.value<string>('SELECT value FROM config WHERE key = ?', key)
  return value === undefined ? undefined : (JSON.parse(value) as Value)
}
