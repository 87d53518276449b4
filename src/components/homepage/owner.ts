import type { LoggedInUser } from '@/utils/login/session'
import { resolveMediaUrl } from '@/utils/media/mediaUrl'
import type { ShareInfo } from '@/utils/sharer'
import { userShareLink } from '@/utils/sharer/links'
import { MESSAGE } from '#shared/messages'

/** Owner of a homepage as the server sends them. */
export type HomepageRecord = LoggedInUser

/** Owner of a homepage as the header shows them. */
export interface HomepageOwner {
  userId: string
  /** "" if unset. */
  name: string
  avatar: string
  cover: string
  followCount: number
  fanCount: number
  /** "" if hidden. */
  place: string
  signature: string
}

export function homepageOwner(record: HomepageRecord): HomepageOwner {
  const { cityIsPublic, province, city } = record
  return {
    userId: String(record.userId || record.userid || record.id || ''),
    name: record.nickname || record.username || '',
    avatar: resolveMediaUrl(record.imgurl || record.avatar),
    cover: resolveMediaUrl(record.cover || record.bannerurl, '/static/img/userbg.png'),
    followCount: record.followCount || record.follow || 0,
    fanCount: record.fanCount || record.fansCount || record.fans || 0,
    place: cityIsPublic !== undefined && !Number(cityIsPublic) ? '' : cityLine(province, city),
    signature: record.signature || '',
  }
}

/** Province and city, such as "广东 · 深圳". A city that is its own province is shown once. */
export function cityLine(province?: string | null, city?: string | null): string {
  const [provinceName, cityName] = [(province ?? '').trim(), (city ?? '').trim()]
  if (!provinceName && !cityName) return '暂无设置城市'
  const isSame =
    provinceName && cityName && (provinceName.startsWith(cityName) || cityName.startsWith(provinceName))
  return isSame ? provinceName : [provinceName, cityName].filter(Boolean).join(' · ')
}

/** Share info of a homepage. In a chat it becomes a contact card. */
export function homepageShareInfo({ userId, name, avatar, signature }: HomepageOwner): ShareInfo {
  const cardName = name || '用户'
  return {
    title: `${cardName}的个人主页`,
    summary: signature,
    imageUrl: avatar,
    href: userShareLink(userId),
    cardLink: `/pages/user/user?userId=${userId}`,
    msgType: MESSAGE.contact,
    cardName,
    contactUserId: userId,
  }
}
