import type { Context } from '../../context'

/** What a user may turn off. */
const DEFAULTS = {
  followNotify: true,
  interactionNotify: true,
  systemNotify: true,
  notifyEnabled: true,
  personalizedEnabled: true,
}

type Settings = typeof DEFAULTS

export const ownSettings = ({ db }: Context, userId: number): Settings => ({
  ...DEFAULTS,
  ...JSON.parse(db.value<string>('SELECT settings FROM users WHERE id = ?', userId)!),
})

/** Keeps those of the known switches that `changes` names. */
export function changeSettings({ db }: Context, userId: number, changes: Record<string, unknown>): void {
  const known = Object.entries(changes).filter(
    ([name, value]) => name in DEFAULTS && typeof value === 'boolean',
  )
  db.run(
    'UPDATE users SET settings = json_patch(settings, ?) WHERE id = ?',
    JSON.stringify(Object.fromEntries(known)),
    userId,
  )
}
