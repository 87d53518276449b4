import type { Context } from '../../context'

/**
 * Anonymity: an SQL condition, whether the viewer ":me" may learn that the user `person` takes part in something or is
 * interested in it. It decides about names and avatars alike. Users who have hidden their trail themselves are only
 * named to others who take part (`isFellow`), nobody is named to users they have blocked, and suspended users to nobody.
 */
export const isNamed = (person: string, isFellow = 'FALSE'): string =>
  `(${person}.id = :me OR ${person}.suspended IS NULL AND (${isFellow} OR NOT instr(${person}.hidden, '"trail"'))
    AND NOT EXISTS(SELECT 1 FROM blocks WHERE user_id = ${person}.id AND target_id = :me))`

/** SQL condition: the user with this id is suspended. */
export const isSuspendedUser = (id: string): string =>
  `EXISTS(SELECT 1 FROM users INDEXED BY users_suspended WHERE id = ${id} AND suspended IS NOT NULL)`

/** SQL subquery: the users whom ":me" has blocked, and those who have blocked ":me". */
export const BLOCKED = `(SELECT target_id AS id FROM marks WHERE kind = 'block' AND user_id = :me
  UNION SELECT user_id FROM marks WHERE kind = 'block' AND target_id = :me)`

/**
 * Whether `user` has blocked `other`. A block that a new account has inherited also counts in reverse: the blocker must
 * not learn whose account it is, so it looks as if its user had blocked them.
 */
export const hasBlocked = ({ db }: Pick<Context, 'db'>, user: number, other: number): boolean =>
  db.value('SELECT 1 FROM blocks WHERE user_id = ? AND target_id = ?', user, other) === 1
