import type { MatchProfile } from './matchScore'
import {
  CONTACT,
  DEFAULT_MATCH_SETTINGS,
  type MatchSettings,
  namedIdentities,
  OWN_CHOICE,
  mergeMatchSettings,
} from '#shared/matchSettings'
import { visibleField, type UserRow } from '../accounts/users'

/** How far two users know each other. */
export interface Acquaintance {
  matched: boolean
  exchanged: boolean
}

const cache = new WeakMap<object, MatchSettings>()

/** Reads them once for each record: a match looks at those of hundreds. */
export function cardSettings(user: Pick<UserRow, 'card'>): MatchSettings {
  const settings = cache.get(user) ?? mergeMatchSettings(DEFAULT_MATCH_SETTINGS, JSON.parse(user.card))
  cache.set(user, settings)
  return settings
}

/** How to reach a user: only what stands on the card, and only for those whom the owner allows. */
export function contactOf(
  user: UserRow,
  { matched, exchanged }: Acquaintance,
): Record<'phone' | 'email', string> {
  const { privacy, cardVisibleCustom } = cardSettings(user)
  const isReachable =
    (privacy.contact === CONTACT.matched && matched) || (privacy.contact === CONTACT.exchanged && exchanged)
  const contact = (field: 'phone' | 'email'): string =>
    isReachable && cardVisibleCustom.includes(field) ? (user[field] ?? '') : ''
  return { phone: contact('phone'), email: contact('email') }
}

/** What a user's card tells others. The profile may hide a field, and so may the card. */
export function cardFields(user: UserRow, acquaintance: Acquaintance) {
  const { identities, privacy, cardVisibleCustom } = cardSettings(user)
  const onCard = (field: string, value: string): string => (cardVisibleCustom.includes(field) ? value : '')
  // Where one is belongs to every match, unless somebody has taken it off the card by hand.
  const region = (value: string): string =>
    privacy.cardVisible === OWN_CHOICE ? onCard('region', value) : value
  return {
    province: region(visibleField(user, 'province')),
    city: region(visibleField(user, 'city')),
    title: onCard('title', visibleField(user, 'title')),
    business1: onCard('industry', visibleField(user, 'industry')),
    business2: '',
    company: onCard('company', user.company ?? ''),
    email: contactOf(user, acquaintance).email,
    identities: namedIdentities(identities),
  }
}

/** The same of the signed-in user, who knows all of it. */
export const ownMatchProfile = (user: UserRow): MatchProfile => ({
  province: user.province,
  city: user.city,
  title: user.profession,
  company: user.company,
  business1: user.industry,
  identities: namedIdentities(cardSettings(user).identities),
})
