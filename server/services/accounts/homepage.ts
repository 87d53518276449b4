/*
 * Builds the record that a viewer sees of one user's profile. The user is loaded first, and then
 * the relation between the two (a match, exchanged cards or a block) is worked out once and reused
 * for the contact fields and the match score. The user's own choices about hidden data are applied
 * field by field.
 */
import { calcMatchScore } from '../cards/matchScore'
import { specificIdentities } from '#shared/matchSettings'
import type { Context } from '../../context'
import { mediaUrl } from '../../http/media'
import { cardFields, cardSettings, contactOf, ownMatchProfile } from '../cards/cardFields'
import { hasMatched } from '../cards/quota'
import { hasMark } from '../content/marks'
import { hasBlocked } from './anonymity'
import { findUser, haveExchangedCards, isHidden, requireOpenUser, visibleField } from './users'
import { publicVerification, verificationLabel, verifiedCompany } from './verification'

/** A user's public profile. Hidden fields are empty, even if users open their own. */
export function publicRecord(context: Context, me: number, userId: number) {
  const { db } = context
  const user = requireOpenUser(db, me, userId)
  const tags = JSON.parse(user.tags) as string[]
  const { identities, cardVisibleCustom, privacy } = cardSettings(user)
  const verified = publicVerification(db, userId)
  // Without a positive `me`, both relations are false and no query runs for them.
  const exchanged = me > 0 && haveExchangedCards(context, me, userId)
  const matched = me > 0 && db.value(`SELECT ${hasMatched(':other')}`, { me, other: userId }) === 1
  const isBlocked = hasBlocked(context, userId, me)
  // A block by the profile's owner undoes the acquaintance for contact data and score. With a
  // match and a block, `matched` is false in here, while the record's own `matched` field still
  // says true.
  const acquaintance = { matched: matched && !isBlocked, exchanged: exchanged && !isBlocked }
  // Undefined for users who open their own profile, so that `calcMatchScore` gets no viewer to
  // compare.
  const viewer = me === userId ? undefined : findUser(db, me)
  // Order counts: a spread replaces fields of the same name above it and is replaced by those
  // below.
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
    province: visibleField(user, 'province'),
    city: visibleField(user, 'city'),
    title: visibleField(user, 'title'),
    company: user.company ?? '',
    business1: visibleField(user, 'industry'),
    ...contactOf(user, acquaintance),
    cityIsPublic: Number(!isHidden(user, 'city')),
    titleIsPublic: Number(!isHidden(user, 'title')),
    business1IsPublic: Number(!isHidden(user, 'industry')),
    pianhaokaiguan: Number(isHidden(user, 'expos') || isBlocked),
    followCount: user.follows,
    fanCount: user.fans,
    ...verified,
    identity: verificationLabel(verified),
    verifiedCompany: verifiedCompany(db, userId),
    identities: specificIdentities(identities),
    cardVisibleCustom,
    contactSetting: privacy.contact,
    exchanged,
    matched,
    isFollowing: hasMark(context, me, 'follow', userId),
    // Based on the business card, so that the score is the same on all pages.
    matchScore: calcMatchScore(viewer && ownMatchProfile(viewer), cardFields(user, acquaintance)),
  }
}
