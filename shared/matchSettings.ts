/** Choices for the maximum distance of matches. */
export const RANGES = ['同展馆内', '500m内', '1km内', '3km内', '5km内', '全场范围']

export const ANY_IDENTITY = '不限'

export const IDENTITIES = [
  ANY_IDENTITY,
  '展商',
  '采购商',
  '主办方',
  '媒体/记者',
  '行业协会',
  '代理商/分销商',
  '服务商',
  '其他',
]

export const DISCOVERABLE_BY = {
  everybody: '所有人',
  verified: '仅认证用户',
  chosen: '仅我选择的身份',
  nobody: '不允许任何人发现我',
}

export const CONTACT_VISIBILITY = {
  matched: '匹配成功后可见',
  exchanged: '互换名片后可见',
  never: '始终隐藏',
}

export const CUSTOM_CHOICE = '自定义'

/** Removes `ANY_IDENTITY`, which means no preference. */
export const specificIdentities = (identities: string[]): string[] =>
  identities.filter((identity) => identity !== ANY_IDENTITY)

/** Fields that a business card can show. `def`: shown by default. */
export const CARD_VISIBLE_FIELDS = [
  { key: 'avatar', label: '头像', def: true },
  { key: 'name', label: '姓名', def: true },
  { key: 'company', label: '公司', def: true },
  { key: 'title', label: '职位', def: true },
  { key: 'identity', label: '身份', def: true },
  { key: 'industry', label: '行业', def: true },
  { key: 'bio', label: '个人简介', def: false },
  { key: 'region', label: '所在地区', def: false },
  { key: 'phone', label: '手机号', def: false },
  { key: 'wechat', label: '微信', def: false },
  { key: 'email', label: '邮箱', def: false },
  { key: 'whatsapp', label: 'WhatsApp', def: false },
  { key: 'linkedin', label: 'LinkedIn', def: false },
]

export const CARD_BASE_FIELDS = CARD_VISIBLE_FIELDS.filter(({ def }) => def).map(({ key }) => key)

/** The card's fields for each choice of `cardVisible` except `CUSTOM_CHOICE`. */
export const CARD_VISIBLE_PRESETS: Record<string, string[]> = {
  完整名片: [...CARD_BASE_FIELDS, 'bio', 'region', 'phone'],
  基础信息: CARD_BASE_FIELDS,
}

/** Settings for matching and for the business card. Choices are stored as their text. */
export interface MatchSettings {
  range: string
  /** Identities that the user looks for. */
  identities: string[]
  priority: { sameIndustry: boolean; sameExhibition: boolean; recentActive: boolean }
  privacy: {
    discover: string
    contact: string
    cardVisible: string
    /** Identities that may discover the user, if `discover` is `DISCOVERABLE_BY.chosen`. */
    discoverIdentities: string[]
  }
  /** Keys of the fields on the card, whether custom or from a preset. */
  cardVisibleCustom: string[]
}

export type MatchSettingsChange = Partial<Omit<MatchSettings, 'priority' | 'privacy'>> & {
  priority?: Partial<MatchSettings['priority']>
  privacy?: Partial<MatchSettings['privacy']>
}

export const DEFAULT_MATCH_SETTINGS: MatchSettings = {
  range: '1km内',
  identities: [ANY_IDENTITY],
  priority: { sameIndustry: false, sameExhibition: false, recentActive: false },
  privacy: {
    discover: DISCOVERABLE_BY.everybody,
    contact: CONTACT_VISIBILITY.exchanged,
    cardVisible: '基础信息',
    discoverIdentities: [],
  },
  cardVisibleCustom: CARD_BASE_FIELDS,
}

/** Merges a partial change into the settings. Invalid values are ignored: the change is untrusted input. */
export function mergeMatchSettings(settings: MatchSettings, change: unknown): MatchSettings {
  const { range, identities, priority, privacy, cardVisibleCustom } = asRecord(change)
  const { discover, contact, cardVisible, discoverIdentities } = asRecord(privacy)
  const current = settings.privacy
  return {
    range: oneOf(RANGES, range) ?? settings.range,
    identities: someOf(IDENTITIES, identities) ?? settings.identities,
    priority: {
      sameIndustry: asBoolean(asRecord(priority).sameIndustry) ?? settings.priority.sameIndustry,
      sameExhibition: asBoolean(asRecord(priority).sameExhibition) ?? settings.priority.sameExhibition,
      recentActive: asBoolean(asRecord(priority).recentActive) ?? settings.priority.recentActive,
    },
    privacy: {
      discover: oneOf(Object.values(DISCOVERABLE_BY), discover) ?? current.discover,
      contact: oneOf(Object.values(CONTACT_VISIBILITY), contact) ?? current.contact,
      cardVisible:
        oneOf([...Object.keys(CARD_VISIBLE_PRESETS), CUSTOM_CHOICE], cardVisible) ?? current.cardVisible,
      discoverIdentities: someOf(IDENTITIES, discoverIdentities) ?? current.discoverIdentities,
    },
    cardVisibleCustom:
      someOf(
        CARD_VISIBLE_FIELDS.map(({ key }) => key),
        cardVisibleCustom,
      ) ?? settings.cardVisibleCustom,
  }
}

const asRecord = (value: unknown): Record<string, unknown> => Object(value) as Record<string, unknown>

const oneOf = (choices: string[], value: unknown): string | undefined =>
  choices.find((choice) => choice === value)

const someOf = (choices: string[], value: unknown): string[] | undefined =>
  Array.isArray(value)
    ? [...new Set(value as string[])].filter((entry) => choices.includes(entry))
    : undefined

const asBoolean = (value: unknown): boolean | undefined => (typeof value === 'boolean' ? value : undefined)
