import { ACCOUNT_DELETED } from '#shared/deletedAccount'
import { MINUTE_MS } from '#shared/durations'
import { CARD_BASE_FIELDS, specificIdentities } from '#shared/matchSettings'
import { CARD_STATE } from '#shared/states'
import type { Context } from '../../context'
import type { Database } from '../../db/database'
import { mediaUrl } from '../../http/media'
import { fail } from '../../http/reply'
import { timeText } from '../../time'
import { verification, verificationLabel, verifiedCompany } from './verification'

export interface UserRow {
  id: number
  phone: string | null
  password: string | null
  bound_email: string | null
  email: string | null
  username: string | null
  nickname: string
  avatar: string | null
  cover: string | null
  bio: string | null
  gender: number
  birthday: string | null
  province: string | null
  city: string | null
  profession: string | null
  industry: string | null
  company: string | null
  tags: string
  hidden: string
  settings: string
  card: string
  seen_at: number | null
  /** Reason for the suspension. */
  suspended: string | null
  fans: number
  follows: number
}

/** Fields that a user can hide from others. */
export type HideableField = 'city' | 'title' | 'industry' | 'expos' | 'trail'

export const DELETED_NAME = '已注销用户'

export function findUser(db: Database, userId: number): UserRow | undefined {
  return db.get<UserRow>('SELECT * FROM users WHERE id = ? AND deleted_at IS NULL', userId)
}

export function requireExistingUser(db: Database, userId: number): UserRow {
  const user = findUser(db, userId)
  if (user) return user
  const hasLeft = db.value('SELECT 1 FROM users WHERE id = ?', userId) === 1
  return fail(404, hasLeft ? ACCOUNT_DELETED : '用户不存在')
}

/** A user whose pages others may open. Buyers still find their suspended seller by `requireExistingUser`. */
export function requireOpenUser(db: Database, me: number, userId: number): UserRow {
  const user = requireExistingUser(db, userId)
  return me !== userId && user.suspended ? fail(404, '该用户已停用') : user
}

export function ownRecord({ db }: Context, userId: number) {
  const user = findUser(db, userId)!
  const tags = JSON.parse(user.tags) as string[]
  const card = JSON.parse(user.card) as { identities?: string[]; cardVisibleCustom?: string[] }
  const verified = verification(db, userId)
  return {
    userId,
    nickname: user.nickname,
    username: user.username ?? '',
    avatar: mediaUrl(user.avatar),
    bannerurl: mediaUrl(user.cover),
    phone: user.phone ?? '',
    email: user.bound_email ?? '',
    /** The address on the business card. */
    cardEmail: user.email ?? '',
    hasPassword: user.password !== null,
    sex: user.gender,
    signature: user.bio ?? '',
    tag: tags.join(','),
    tags,
    province: user.province ?? '',
    city: user.city ?? '',
    title: user.profession ?? '',
    company: user.company ?? '',
    business1: user.industry ?? '',
    pianhaokaiguan: Number(isHidden(user, 'expos')),
    followCount: user.follows,
    fanCount: user.fans,
    ...verified,
    identity: verificationLabel(verified),
    verifiedCompany: verifiedCompany(db, userId),
    identities: specificIdentities(card.identities ?? []),
    cardVisibleCustom: card.cardVisibleCustom ?? CARD_BASE_FIELDS,
  }
}

/**
 * Marks a field in `hidden` that new accounts hide until their users decide: "trail:default". On the homepage it counts
 * as hidden, but its user isn't anonymous elsewhere.
 */
const BY_DEFAULT = ':default'

/** New users decide themselves whether others see the exhibitions they viewed, and the activities they attended. */
export const HIDDEN_AT_FIRST = (['expos', 'trail'] satisfies HideableField[]).map(
  (field) => field + BY_DEFAULT,
)

/** Whether a field is hidden from the viewer `me` (0: the public). Users see their own fields. */
export const isHidden = (
  user: Partial<UserRow> & Pick<UserRow, 'hidden'>,
  field: HideableField,
  me = 0,
): boolean =>
  !(me && user.id === me) &&
  (JSON.parse(user.hidden) as string[]).some((hidden) => hidden === field || hidden === field + BY_DEFAULT)

/** Whether the user has hidden their trail themselves, and not only the default for new accounts. */
export const isAnonymous = ({ hidden }: Pick<UserRow, 'hidden'>): boolean =>
  (JSON.parse(hidden) as string[]).includes('trail' satisfies HideableField)

export function setHidden({ db }: Context, userId: number, field: HideableField, isHidden: boolean): void {
  const hidden = JSON.parse(findUser(db, userId)!.hidden) as string[]
  const others = hidden.filter((known) => known !== field && known !== field + BY_DEFAULT)
  const next = JSON.stringify(isHidden ? [...others, field] : others)
  db.run('UPDATE users SET hidden = ? WHERE id = ?', next, userId)
}

/** The column of each field, and the setting that hides it. */
const HIDEABLE = {
  province: { column: 'province', rule: 'city' },
  city: { column: 'city', rule: 'city' },
  title: { column: 'profession', rule: 'title' },
  industry: { column: 'industry', rule: 'industry' },
} as const

/** A profile field for the viewer `me`; "" if it is hidden or missing, or the user is deleted. */
export function visibleField<Field extends keyof typeof HIDEABLE>(
  user: (Partial<UserRow> & Pick<UserRow, 'hidden' | (typeof HIDEABLE)[Field]['column']>) | null | undefined,
  field: Field,
  me = 0,
): string {
  const { column, rule } = HIDEABLE[field]
  return user && !isHidden(user, rule, me) ? (user[column] ?? '') : ''
}

export const updateLastSeen = ({ db, now }: Context, userId: number) =>
  db.run('UPDATE users SET seen_at = ? WHERE id = ?', now(), userId)

export const isUsernameTaken = ({ db }: Context, me: number, username: string): boolean =>
  db.value('SELECT 1 FROM users WHERE username = ? AND id <> ?', username, me) === 1

export const isOnline = ({ now }: Context, user: Pick<UserRow, 'seen_at'>): boolean =>
  (user.seen_at ?? 0) > now() - 2 * MINUTE_MS

/** SQL condition: whether ":me" and the user `other` have exchanged cards. */
const hasExchanged = (other: string) =>
  `EXISTS(SELECT 1 FROM cards WHERE status = ${CARD_STATE.exchanged} AND (from_id, to_id) IN (VALUES(${other}, :me), (:me, ${other})))`

export const haveExchangedCards = ({ db }: Context, me: number, other: number): boolean =>
  db.value(`SELECT ${hasExchanged(':other')}`, { me, other }) === 1

export interface ListedUser extends Pick<
  UserRow,
  'id' | 'nickname' | 'avatar' | 'profession' | 'province' | 'city' | 'hidden'
> {
  follows: number
  follows_me: number
  exchanged: number
  since: number | null
}

/** Columns for `userItem`, in a query on "users u" with the viewer as ":me". */
export const listedUserColumns = (since = 'u.created_at') => `
  u.id, u.nickname, u.avatar, u.profession, u.province, u.city, u.hidden, ${since} AS since,
  EXISTS(SELECT 1 FROM marks WHERE kind = 'follow' AND user_id = :me AND target_id = u.id) AS follows,
  EXISTS(SELECT 1 FROM marks WHERE kind = 'follow' AND user_id = u.id AND target_id = :me) AS follows_me,
  ${hasExchanged('u.id')} AS exchanged`

export type UserItem = ReturnType<typeof userItem>

export function userItem(user: ListedUser) {
  const isMutual = Boolean(user.follows && user.follows_me)
  return {
    userId: user.id,
    nickname: user.nickname,
    avatar: mediaUrl(user.avatar),
    title: visibleField(user, 'title'),
    province: visibleField(user, 'province'),
    city: visibleField(user, 'city'),
    isFollowing: Boolean(user.follows),
    followed: Boolean(user.follows),
    isFollowed: Boolean(user.follows_me),
    isMutual,
    isFriend: isMutual || Boolean(user.exchanged),
    addtime: timeText(user.since),
  }
}
