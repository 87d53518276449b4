import type { MatchProfile } from './matchScore'
import {
  CONTACT_VISIBILITY,
  DEFAULT_MATCH_SETTINGS,
  type MatchSettings,
  specificIdentities,
  CUSTOM_CHOICE,
  mergeMatchSettings,
} from '#shared/matchSettings'
import { visibleField, type UserRow } from '../accounts/users'

/** The relation of two users, on which access to contact data depends. */
export interface Acquaintance {
  matched: boolean
  exchanged: boolean
}

const cache = new WeakMap<object, MatchSettings>()

/** A user's card settings, cached per row: a match reads those of hundreds of users several times. */
export function cardSettings(user: Pick<UserRow, 'card'>): MatchSettings {
  const settings = cache.get(user) ?? mergeMatchSettings(DEFAULT_MATCH_SETTINGS, JSON.parse(user.card))
  cache.set(user, settings)
  return settings
}

/** Privacy: contact data on the card, if its owner shows it to this viewer. */
export function contactOf(
  user: UserRow,
  { matched, exchanged }: Acquaintance,
): Record<'phone' | 'email', string> {
  const { privacy, cardVisibleCustom } = cardSettings(user)
  const isReachable =
    (privacy.contact === CONTACT_VISIBILITY.matched && matched) ||
    (privacy.contact === CONTACT_VISIBILITY.exchanged && exchanged)
  const contact = (field: 'phone' | 'email'): string =>
    isReachable && cardVisibleCustom.includes(field) ? (user[field] ?? '') : ''
  return { phone: contact('phone'), email: contact('email') }
}

/** The card as others see it. Both the profile and the card can hide a field. */
export function cardFields(user: UserRow, acquaintance: Acquaintance) {
  const { identities, privacy, cardVisibleCustom } = cardSettings(user)
  const onCard = (field: string, value: string): string => (cardVisibleCustom.includes(field) ? value : '')
  // Cards show the region, unless a custom selection leaves it out.
  const region = (value: string): string =>
    privacy.cardVisible === CUSTOM_CHOICE ? onCard('region', value) : value
  return {
    province: region(visibleField(user, 'province')),
    city: region(visibleField(user, 'city')),
    title: onCard('title', visibleField(user, 'title')),
    business1: onCard('industry', visibleField(user, 'industry')),
    business2: '',
    company: onCard('company', user.company ?? ''),
    email: contactOf(user, acquaintance).email,
    identities: specificIdentities(identities),
  }
}

/** The signed-in user's own side of a match, including hidden fields. */
export const ownMatchProfile = (user: UserRow): MatchProfile => ({
  province: user.province,
  city: user.city,
  title: user.profession,
  company: user.company,
  business1: user.industry,
  identities: specificIdentities(cardSettings(user).identities),
})
