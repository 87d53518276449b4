import { isSuspendedUser } from '../accounts/anonymity'

/** SQL condition: whether the member "m" still sees the message "x". */
export const MESSAGE_VISIBLE = `(x.id > m.clear_id
  AND NOT EXISTS(SELECT 1 FROM marks WHERE user_id = m.user_id AND kind = 'hide' AND target_id = x.id))`

/**
 * SQL condition: the private chat "c" is with a suspended user, and ":me" has never written in it. Lists and badges leave
 * it out until the user is restored.
 */
export const RESTING_CHAT = `(c.kind = 'user'
  AND EXISTS(SELECT 1 FROM members WHERE chat_id = c.id AND user_id <> :me AND ${isSuspendedUser('user_id')})
  AND NOT EXISTS(SELECT 1 FROM messages WHERE chat_id = c.id AND user_id = :me))`
