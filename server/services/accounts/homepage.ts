import type { Context } from '../../context'
import { mediaUrl } from '../../http/media'
import { fail } from '../../http/reply'
import { hasMark } from '../content/marks'
import {
  DEFAULT_CARD_FIELDS,
  findUser,
  haveExchangedCards,
  identityText,
  isHidden,
  shown,
  verification,
} from './users'

type ContactRule = '匹配成功后可见' | '互换名片后可见' | '始终隐藏'

interface CardSettings {
  identities?: string[]
  /** What others see on the card. */
  cardVisibleCustom?: string[]
  privacy?: { contact?: ContactRule }
}

/** Somebody as others see them: what a user hides is left out, for whoever asks. */
export function publicRecord(context: Context, me: number, userId: number) {
  const { db } = context
  const user = findUser(db, userId) ?? fail(404, '用户不存在或已注销')
  const tags = JSON.parse(user.tags) as string[]
  const card = JSON.parse(user.card) as CardSettings
  const verified = verification(db, userId)
  const cardVisibleCustom = card.cardVisibleCustom ?? DEFAULT_CARD_FIELDS
  const contactSetting = card.privacy?.contact ?? '互换名片后可见'
  const exchanged = me > 0 && haveExchangedCards(context, me, userId)
  const matched = me > 0 && haveMatched(context, me, userId)
  const isReachable = { 匹配成功后可见: matched, 互换名片后可见: exchanged, 始终隐藏: false }[contactSetting]
  const contact = (field: 'phone' | 'email'): string =>
    isReachable && cardVisibleCustom.includes(field) ? (user[field] ?? '') : ''
  return {
    userId,
    nickname: user.nickname,
    username: user.username ?? '',
    avatar: mediaUrl(user.avatar),
    cover: mediaUrl(user.cover),
    bio: user.bio ?? '',
    signature: user.bio ?? '',
    sex: user.gender,
    tag: tags.join(','),
    tags,
    province: shown(user, 'province'),
    city: shown(user, 'city'),
    title: shown(user, 'title'),
    company: user.company ?? '',
    business1: shown(user, 'industry'),
    phone: contact('phone'),
    email: contact('email'),
    cityIsPublic: Number(!isHidden(user, 'city')),
    titleIsPublic: Number(!isHidden(user, 'title')),
    business1IsPublic: Number(!isHidden(user, 'industry')),
    pianhaokaiguan: Number(isHidden(user, 'expos')),
    followCount: user.follows,
    fanCount: user.fans,
    ...verified,
    identity: identityText(verified),
    identities: card.identities ?? [],
    cardVisibleCustom,
    contactSetting,
    exchanged,
    matched,
    isFollowing: hasMark(context, me, 'follow', userId),
  }
}

/** Whether the two have been proposed to each other. */
const haveMatched = ({ db }: Context, me: number, other: number): boolean =>
  db.value(
    `SELECT 1 FROM events WHERE kind = 'match'
       AND (user_id = :me AND owner_id = :other OR user_id = :other AND owner_id = :me)`,
    { me, other },
  ) === 1
