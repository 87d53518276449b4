/*
 * Builds the profile that its owner edits from one row of `users`, under the names the app uses.
 * Hidden fields are included with their values, and switches tell as 0 or 1 whether others see
 * them. The star sign is derived from the birthday.
 */
import type { Context } from '../../context'
import { mediaUrl } from '../../http/media'
import { CHOICE } from '../choices'
import { findUser, isHidden } from './users'

const GENDERS = ['不公开', '男', '女']

/** Star signs by their first day, in calendar order. */
const STAR_SIGNS = [
  ['01-20', '水瓶座'],
  ['02-19', '双鱼座'],
  ['03-21', '白羊座'],
  ['04-20', '金牛座'],
  ['05-21', '双子座'],
  ['06-22', '巨蟹座'],
  ['07-23', '狮子座'],
  ['08-23', '处女座'],
  ['09-23', '天秤座'],
  ['10-24', '天蝎座'],
  ['11-23', '射手座'],
  ['12-22', '摩羯座'],
]

/** The signed-in user's profile, for the pages that edit it. */
export function ownProfile({ db }: Context, userId: number) {
  // The account must exist and not be deleted: otherwise `findUser` returns undefined and the next
  // line throws.
  const user = findUser(db, userId)!
  const tags = JSON.parse(user.tags) as string[]
  const industry = user.industry ?? ''
  return {
    userId,
    username: user.username ?? '',
    nickname: user.nickname,
    avatar: mediaUrl(user.avatar),
    cover: mediaUrl(user.cover),
    bio: user.bio ?? '',
    city: [...new Set([user.province, user.city])].filter(Boolean).join(' '),
    province: user.province ?? '',
    cityName: user.city ?? '',
    cityIsPublic: Number(!isHidden(user, 'city')),
    profession: user.profession ?? '',
    title: user.profession ?? '',
    titleIsPublic: Number(!isHidden(user, 'title')),
    business1: industry,
    business1Name: industry,
    business1Id: db.value('SELECT id FROM dics WHERE type = ? AND name = ?', CHOICE.industry, industry) ?? 0,
    business1IsPublic: Number(!isHidden(user, 'industry')),
    company: user.company ?? '',
    email: user.email ?? '',
    tags,
    tag: tags.join(','),
    constellation: starSign(user.birthday),
    gender: user.gender,
    genderName: GENDERS[user.gender],
    birthday: user.birthday ?? '',
    pianhaokaiguan: Number(isHidden(user, 'expos')),
  }
}

/** The star sign for a birthday "YYYY-MM-DD"; "" without one. */
export function starSign(birthday: string | null): string {
  if (!birthday) return ''
  const day = birthday.slice(5)
  // "MM-DD" texts sort like dates, so the last start that isn't after the day wins: "03-25" finds
  // "03-21". "01-10" precedes the first start, "01-20", and falls back to the last entry, whose
  // sign began on "12-22" of the year before.
  return (STAR_SIGNS.findLast(([start]) => start <= day) ?? STAR_SIGNS.at(-1)!)[1]
}
