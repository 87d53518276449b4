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

/** Whether somebody is told what those whom they follow have published. */
export function hearsOfFollowed(context: Context, userId: number): boolean {
  const { followNotify, notifyEnabled } = ownSettings(context, userId)
  return followNotify && notifyEnabled
}

/** Keeps those of the known switches that `changes` names. */
export function changeSettings({ db }: Context, userId: number, changes: Record<string, unknown>): void {
  const known = Object.entries(changes).filter(
    ([name, value]) => Object.hasOwn(DEFAULTS, name) && typeof value === 'boolean',
  )
  db.run(
    'UPDATE users SET settings = json_patch(settings, ?) WHERE id = ?',
    JSON.stringify(Object.fromEntries(known)),
    userId,
  )
}
