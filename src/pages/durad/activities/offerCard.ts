/*
 * Turns an offer with possible gaps into the texts and picture addresses of a list card. Lines
 * made of several facts leave out the missing ones before joining, so no separator is left over.
 */
import type { BuddyOffer } from '@/api/activity'
import { DEFAULT_AVATAR, resolveMediaUrl } from '@/utils/media/mediaUrl'
import { listTime } from '#shared/activityTime'
import { decodeEntities } from '#shared/htmlEntities'
import { stripTags } from '#shared/htmlText'

/** An activity for which a user looks for company, as the list shows it. */
export interface OfferCard {
  activityId: number
  userId?: number
  nickname: string
  avatar: string
  /** Empty if the gender is unknown. */
  genderIcon: string
  /** City, work and star sign. */
  about: string
  tagName: string
  playAvatars: string[]
  /**
   * An empty string when the offer has no count, which keeps that case apart from a real 0.
   */
  playCount: number | string
  description: string
  images: string[]
  /** Time, place and distance. */
  footer: string
}

/**
 * The description loses its tags before its entities are decoded, so an escaped angle bracket
 * survives as a character and isn't taken for a tag. Trimming comes last, because a non-breaking
 * space can be trimmed only once it is decoded.
 */
export function offerCard(offer: Partial<BuddyOffer>): OfferCard {
  const user: Partial<BuddyOffer['user']> = offer.user ?? {}
  const { gender, city, business1, business2, constellation } = user
  const resolveUrls = (paths: string[] = []): string[] => paths.map((path) => resolveMediaUrl(path))
  return {
    activityId: offer.activityId ?? 0,
    userId: user.userId,
    nickname: user.nickname || '用户',
    avatar: resolveMediaUrl(user.avatar, DEFAULT_AVATAR),
    genderIcon: gender ? `/static/img/${gender === 2 ? 'iconv' : 'iconan'}.png` : '',
    about: [city, business1, business2, constellation].filter(Boolean).join(' · '),
    tagName: offer.tagName ?? '',
    playAvatars: resolveUrls(offer.playAvatars),
    playCount: offer.playCount ?? '',
    description: decodeEntities(stripTags(offer.description ?? '')).trim(),
    images: resolveUrls(offer.images),
    footer: [listTime(offer.startTime), offer.locationName, offer.distance].filter(Boolean).join(' · '),
  }
}
