/** What the score reads of a user; own records and those of others carry it alike. */
export interface MatchProfile {
  city?: string | null
  province?: string | null
  title?: string | null
  company?: string | null
  business1?: string | null
  /** Stands in for `business1`. */
  business?: string | null
  business2?: string | null
  identities?: unknown
  /** Several may stand in one text. */
  identity?: unknown
}

const BASE = 60
const MOST = 90
export const MATCH_SCORE_WEIGHTS = {
  city: 10,
  /** Of different cities. */
  province: 5,
  business: 10,
  title: 5,
  company: 5,
  identity: 5,
}

const SEPARATORS = /[,，、/|\s]+/

/** How well two users fit, in percent: from 60 to 90, or 0 when one of them is unknown. */
export function calcMatchScore(
  mine: MatchProfile | null | undefined,
  other: MatchProfile | null | undefined,
): number {
  if (!mine || !other) return 0

  const agree = (field: 'city' | 'province' | 'title' | 'company'): boolean =>
    plain(mine[field]) !== '' && plain(mine[field]) === plain(other[field])
  const share = (list: (user: MatchProfile) => string[]): boolean => {
    const others = list(other)
    return list(mine).some((entry) => others.includes(entry))
  }
  const { city, province, business, title, company, identity } = MATCH_SCORE_WEIGHTS
  const points = [
    agree('city') ? city : agree('province') && province,
    share(businesses) && business,
    agree('title') && title,
    agree('company') && company,
    share(identities) && identity,
  ]
  return Math.min(
    MOST,
    points.reduce<number>((sum, point) => sum + Number(point), BASE),
  )
}

const plain = (value: unknown): string =>
  value == null
    ? ''
    : String(value as string)
        .trim()
        .toLowerCase()

const businesses = ({ business1, business, business2 }: MatchProfile): string[] =>
  [plain(business1) || plain(business), plain(business2)].filter(Boolean)

function identities({ identities, identity }: MatchProfile): string[] {
  const given = Array.isArray(identities) ? identities : identity || identities
  return (Array.isArray(given) ? given.map(plain) : plain(given).split(SEPARATORS)).filter(Boolean)
}
