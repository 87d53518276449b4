import type { Context } from '../../context'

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

/** Whether the user wants to hear of new posts by people they follow. */
export function wantsFollowedPosts(context: Context, userId: number): boolean {
  const { followNotify, notifyEnabled } = ownSettings(context, userId)
  return followNotify && notifyEnabled
}

/** Partial update: saves known switches and ignores the rest. */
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
