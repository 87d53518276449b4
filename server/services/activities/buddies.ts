/*
 * Finds people who look for company at coming activities, either as one entry per person or as one
 * per activity. Both lists start from `offerIds`, pass the ids through `listIds` and only then
 * read the full rows, in the order of the ids. Companions are counted by separate queries for each
 * entry, so this is left until the list has been cut to its final size.
 */
import type { Point } from '#shared/distance'
import type { Context } from '../../context'
import { mediaUrl } from '../../http/media'
import { MAX_ROWS, type Paging } from '../../http/paging'
import { timeText } from '../../time'
import { starSign } from '../accounts/profiles'
import { visibleField, type UserRow } from '../accounts/users'
import { CHOICE } from '../choices'
import type { ContentRow } from '../content/content'
import { EXCERPT_SOURCE, excerpt } from '../content/excerpt'
import { listIds } from '../content/listing'
import { distanceTo, tagsOf } from './activities'
import { companionsOf } from './companions'
import { factsOf } from './detail'
import { NOT_OVER } from './lists'

const MAX_BUDDIES = 10
/**
 * The type is found by its `ename`, so its id may differ between databases. Without such a type
 * the subquery is NULL, which equals no `cat_id`, and the default list is empty.
 */
const MEET_TYPE = `(SELECT id FROM dics WHERE type = ${CHOICE.activity} AND ename = 'meet')`

/**
 * Activities for which people look for company, soonest first: of type "去见", or of `typeId`. Nobody can sign up with
 * somebody who has closed the account.
 */
const offerIds = ({ db, now }: Context, typeId = 0): number[] =>
  db.column(
    `SELECT id ${NOT_OVER} AND cat_id = CASE :typeId WHEN 0 THEN ${MEET_TYPE} ELSE :typeId END
       AND (SELECT deleted_at FROM users WHERE id = content.user_id) IS NULL
     ORDER BY start_at, id LIMIT ${MAX_ROWS}`,
    { from: now(), typeId },
  )

type BuddyOffer = Pick<
  ContentRow,
  'id' | 'user_id' | 'body' | 'imgs' | 'place' | 'lat' | 'lng' | 'start_at' | 'zone' | 'data'
> &
  Pick<UserRow, 'nickname' | 'avatar' | 'gender' | 'industry' | 'profession' | 'hidden'> & {
    /**
     * The organiser's city from the profile, named apart from the city of the activity.
     * `offerItem` hands it to `visibleField` as `city`.
     */
    home: string | null
    birthday: string | null
  }

function findOffers({ db }: Context, ids: number[]): BuddyOffer[] {
  // CROSS JOIN keeps SQLite from reordering the tables: it goes through the listed ids and looks
  // up the content for each.
  return db.all<BuddyOffer>(
    `SELECT c.id, c.user_id, ${EXCERPT_SOURCE} AS body, c.imgs, c.place, c.lat, c.lng, c.start_at, c.zone, c.data, u.nickname, u.avatar, u.gender, u.industry, u.profession, u.hidden, u.birthday, u.city AS home
     FROM json_each(?) listed CROSS JOIN content c ON c.id = listed.value JOIN users u ON u.id = c.user_id
     ORDER BY listed.key`,
    JSON.stringify(ids),
  )
}

/** People who look for company, each once with their next activity, soonest first. */
export function listBuddies(context: Context, me: number) {
  // One organiser may have several offers, so 30 are read to find 10 people. If those 30 belong to
  // 4 people, only 4 are listed.
  const { list } = listIds(context, me, offerIds(context), { page: 1, size: 3 * MAX_BUDDIES, offset: 0 })
  const people = new Map<number, BuddyOffer>()
  // Offers arrive soonest first and a Map keeps the order of insertion, so the first offer seen
  // for a person is their next one, and the people stay sorted by it.
  for (const offer of findOffers(context, list))
    if (!people.has(offer.user_id)) people.set(offer.user_id, offer)
  return [...people.values()].slice(0, MAX_BUDDIES).map((offer) => ({
    id: offer.user_id,
    nickname: offer.nickname,
    avatar: mediaUrl(offer.avatar),
    catName: tagsOf(factsOf(offer), '')[0] ?? '',
    playCount: companionsOf(context, me, offer.user_id).count,
  }))
}

/**
 * A `typeId` of 0 stands for the default type, and without `from` the distances are "".
 */
export function listBuddyOffers(
  context: Context,
  me: number,
  typeId: number,
  from: Point | undefined,
  paging: Paging,
) {
  const { list, ...page } = listIds(context, me, offerIds(context, typeId), paging)
  return { ...page, list: findOffers(context, list).map((offer) => offerItem(context, me, offer, from)) }
}

/**
 * `tagsOf` gets an empty category here, so `tagName` stays "" unless the offer has a predefined
 * tag; a custom one is not shown.
 */
function offerItem(context: Context, me: number, offer: BuddyOffer, from?: Point) {
  const { count: playCount, avatars: playAvatars } = companionsOf(context, me, offer.user_id)
  return {
    activityId: offer.id,
    user: {
      userId: offer.user_id,
      nickname: offer.nickname,
      avatar: mediaUrl(offer.avatar),
      gender: offer.gender,
      city: visibleField({ ...offer, city: offer.home }, 'city'),
      business1: visibleField(offer, 'industry'),
      business2: visibleField(offer, 'title'),
      constellation: starSign(offer.birthday),
    },
    tagName: tagsOf(factsOf(offer), '')[0] ?? '',
    playAvatars,
    playCount,
    description: excerpt(offer.body),
    images: offer.imgs.split(';').filter(Boolean).map(mediaUrl),
    startTime: timeText(offer.start_at, offer.zone).slice(0, 16),
    locationName: offer.place ?? '',
    distance: distanceTo(offer, from),
  }
}
