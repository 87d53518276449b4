import { CARD_BASE_FIELDS, CARD_VISIBLE_FIELDS } from '#shared/matchSettings'

type Text = string | null

/** The fields of a user's record that a business card needs. */
export interface BusinessCard {
  userId?: number | string
  nickname?: string
  avatar?: Text
  company?: Text
  title?: Text
  /** Verified identity. */
  identity?: Text
  business1?: Text
  business2?: Text
  bio?: Text
  signature?: Text
  province?: Text
  city?: Text
  phone?: Text
  email?: Text
  wechat?: Text
  whatsapp?: Text
  linkedin?: Text
  /** Keys of the visible fields, in display order. */
  cardVisibleCustom?: string[]
  /** Identities that the owner looks for. */
  identities?: string[]
}

export interface CardRow {
  key: string
  label: string
  value: string
}

const joinUnique = (separator: string, ...texts: (Text | undefined)[]): string =>
  [...new Set(texts)].filter(Boolean).join(separator) // "北京" is both a province and a city

const VALUES: Record<string, (card: BusinessCard) => Text | undefined> = {
  company: ({ company }) => company,
  title: ({ title }) => title,
  identity: ({ identity }) => identity,
  industry: ({ business1, business2 }) => joinUnique(' / ', business1, business2),
  bio: ({ bio, signature }) => bio || signature,
  region: ({ province, city }) => joinUnique(' ', province, city),
  phone: ({ phone }) => phone,
  wechat: ({ wechat }) => wechat,
  email: ({ email }) => email,
  whatsapp: ({ whatsapp }) => whatsapp,
  linkedin: ({ linkedin }) => linkedin,
}

const CONTACTS = ['phone', 'wechat', 'email', 'whatsapp', 'linkedin']

/** Contacts that users can't fill in anywhere: only other servers have them. */
const WITHOUT_FORM = ['wechat', 'whatsapp', 'linkedin']

/** Whether the owner can show this field: it isn't empty, or they can fill it in. */
export const canShow = (card: BusinessCard, key: string): boolean =>
  !WITHOUT_FORM.includes(key) || Boolean(VALUES[key](card))

/** An empty selection hides all fields; only a record without one shows the default. */
const visibleKeys = ({ cardVisibleCustom = CARD_BASE_FIELDS }: BusinessCard): string[] => cardVisibleCustom

export const showsOnCard = (card: BusinessCard, key: 'avatar' | 'name'): boolean =>
  visibleKeys(card).includes(key)

/**
 * Rows of a card. Others don't see empty contact fields: "未填写" would be wrong if the contact is only hidden
 * from them.
 */
export function cardRows(card: BusinessCard, isOwn: boolean): CardRow[] {
  const rows = visibleKeys(card)
    .filter((key) => key in VALUES)
    .map((key) => ({
      key,
      label: CARD_VISIBLE_FIELDS.find((field) => field.key === key)!.label,
      value: VALUES[key](card) ?? '',
    }))
  return rows.filter(({ key, value }) => (isOwn ? canShow(card, key) : value || !CONTACTS.includes(key)))
}
