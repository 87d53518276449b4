/*
 * Applies a user's edits to their own profile. `changeProfile` has the helpers turn the sent
 * fields into values for columns of `users` and into fields to hide or show, then writes both in
 * one transaction. The helpers check but don't write, so a bad value ends the request before the
 * first update. A field that wasn't sent yields no key and keeps its value.
 */
import { MAX_EMAIL_LENGTH, isEmail, isUsername } from '#shared/contacts'
import { truncate } from '#shared/characters'
import { TEXT_LIMITS } from '#shared/textLimits'
import type { Context } from '../../context'
import { fail } from '../../http/reply'
import { dateText, parseTime } from '../../time'
import { storedPictures } from '../files/files'
import { type HideableField, setHidden, isUsernameTaken } from './users'

/** Text fields by their names in the app: column and maximum length. */
const TEXT_FIELDS = {
  nickname: ['nickname', TEXT_LIMITS.profile.nickname],
  bio: ['bio', TEXT_LIMITS.profile.bio],
  company: ['company', TEXT_LIMITS.profile.company],
  email: ['email', MAX_EMAIL_LENGTH],
  province: ['province', 40],
  cityName: ['city', 40],
  business1: ['industry', 40],
  profession: ['profession', 40],
  title: ['profession', 40],
} as const

/** Switches that hide a field if they are 0, unlike `pianhaokaiguan`, which hides one if it is 1. */
const VISIBILITY_SWITCHES: Record<string, HideableField> = {
  cityIsPublic: 'city',
  titleIsPublic: 'title',
  business1IsPublic: 'industry',
}

const PICTURES = ['avatar', 'cover'] as const

const MAX_TAGS = 20
const MAX_TAG_CHARS = 20

type Change = Record<string, unknown>

/** Partial update: changes only the fields in `sent`, or nothing if one of them is invalid. */
export function changeProfile(context: Context, me: number, sent: Change): void {
  const { db } = context
  // Drops null too, as its `typeof` is 'object': `username: null` counts as not sent. `tags` stays
  // because it has to be an array, which `readTags` checks.
  const change = Object.fromEntries(
    Object.entries(sent).filter(([name, value]) => name === 'tags' || typeof value !== 'object'),
  )
  const columns = { ...textsOf(change), ...picturesOf(context, change), ...otherColumns(context, me, change) }
  const hidden = visibilityChanges(change)
  if (!Object.keys({ ...columns, ...hidden }).length) fail(400, '参数错误')

  db.transaction(() => {
    // Column names are put into the SQL as text, so they must come from the keys that the helpers
    // build, not from names in the request.
    for (const [column, value] of Object.entries(columns))
      db.run(`UPDATE users SET ${column} = ? WHERE id = ?`, value, me)
    for (const [field, isHidden] of Object.entries(hidden))
      setHidden(context, me, field as HideableField, isHidden)
  })
}

function textsOf(change: Change): Record<string, string> {
  const given = Object.entries(TEXT_FIELDS).filter(([name]) => typeof change[name] === 'string')
  // `profession` and `title` share a column. If both are sent, `title` wins, as it comes later in
  // `TEXT_FIELDS`.
  const texts = Object.fromEntries(
    given.map(([name, [column, max]]) => [column, truncate(String(change[name]).trim(), max)]),
  )
  // Undefined means that no nickname was sent. The other texts may be emptied, so "" skips the
  // email check.
  if (texts.nickname === '') fail(400, '请输入昵称')
  if (texts.email && !isEmail(texts.email)) fail(400, '请输入正确的邮箱格式')
  return texts
}

function picturesOf(context: Context, change: Change): Record<string, string> {
  const given = PICTURES.filter((name) => typeof change[name] === 'string')
  return Object.fromEntries(
    given.map((name) => {
      const [picture = fail(400, '图片不存在')] = storedPictures(context, String(change[name]))
      return [name, picture]
    }),
  )
}

function otherColumns(context: Context, me: number, { username, gender, birthday, tags }: Change) {
  // Gender may come as text: "2" is stored as 2, while "3" matches nothing and fails. 0 is valid,
  // hence `??` and not `||`.
  return {
    ...(username !== undefined && { username: freeUsername(context, me, String(username).trim()) }),
    ...(gender !== undefined && {
      gender: [0, 1, 2].find((known) => known === Number(gender)) ?? fail(400, '参数错误'),
    }),
    ...(birthday !== undefined && { birthday: pastDay(context, String(birthday)) }),
    ...(tags !== undefined && { tags: JSON.stringify(readTags(tags)) }),
  }
}

function freeUsername(context: Context, me: number, username: string): string {
  if (!isUsername(username)) fail(400, '柏舟号为4-20个字母、数字或下划线')
  if (isUsernameTaken(context, me, username)) fail(409, '该柏舟号已被占用')
  return username
}

function pastDay({ now }: Context, day: string): string {
  const time = parseTime(day)
  // A day that parses but isn't spelled as `dateText` writes it is refused. `starSign` cuts the
  // stored text by position.
  const isPast = time !== null && time <= now() && dateText(time) === day
  return isPast ? day : fail(400, '请选择正确的日期')
}

function readTags(tags: unknown): string[] {
  if (!Array.isArray(tags)) return fail(400, '参数错误')
  // Shortening comes before removing duplicates, so tags that become equal by the cut are kept
  // once. An empty array clears the tags.
  const texts = tags
    .filter((tag) => typeof tag === 'string')
    .map((tag) => truncate(tag.trim(), MAX_TAG_CHARS))
  return [...new Set(texts.filter(Boolean))].slice(0, MAX_TAGS)
}

function visibilityChanges({ pianhaokaiguan, ...change }: Change): Partial<Record<HideableField, boolean>> {
  const switches = Object.entries(VISIBILITY_SWITCHES).filter(([name]) => change[name] !== undefined)
  // `cityIsPublic: 0` gives `{ city: true }`, which hides the city; 1 gives false, which shows it
  // again.
  return {
    ...Object.fromEntries(switches.map(([name, field]) => [field, Number(change[name]) === 0])),
    ...(pianhaokaiguan !== undefined && { expos: Number(pianhaokaiguan) === 1 }),
  }
}
