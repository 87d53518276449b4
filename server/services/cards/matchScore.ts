/**
 * Compares two profiles and yields a score as well as the reasons for it. Both come from the same
 * list of agreements, so the texts always fit the points. Text is trimmed and lowercased first,
 * and an empty value agrees with nothing, so missing fields lower the score without causing an
 * error.
 */
export interface MatchProfile {
  city?: string | null
  province?: string | null
  title?: string | null
  company?: string | null
  business1?: string | null
  /** Fallback for `business1`. */
  business?: string | null
  business2?: string | null
  identities?: unknown
  /** Fallback for `identities`: one or several, joined by a separator. */
  identity?: unknown
}

const BASE_SCORE = 60
const MAX_SCORE = 90

const SEPARATORS = /[,，、/|\s]+/

/** The match score of two users in percent: 60 to 90, or 0 if one of them is unknown. */
export function calcMatchScore(mine?: MatchProfile | null, other?: MatchProfile | null): number {
  if (!mine || !other) return 0

  // City and province exclude each other, so at most 35 points are added: 60 + 35 = 95, which the
  // cap turns into 90.
  const sum = agreements(mine, other).reduce((points, agreement) => points + agreement.points, BASE_SCORE)
  return Math.min(MAX_SCORE, sum)
}

export const matchReasons = (mine: MatchProfile, other: MatchProfile): string[] =>
  agreements(mine, other).map(({ text }) => text)

function agreements(mine: MatchProfile, other: MatchProfile): { text: string; points: number }[] {
  const agree = (field: 'city' | 'province' | 'title' | 'company'): boolean =>
    normalize(mine[field]) !== '' && normalize(mine[field]) === normalize(other[field])
  // One common entry is enough, and further ones add no points.
  const share = (list: (user: MatchProfile) => string[]): boolean => {
    const others = list(other)
    return list(mine).some((entry) => others.includes(entry))
  }
  return [
    { text: '同城', points: 10, holds: agree('city') },
    { text: '同省', points: 5, holds: !agree('city') && agree('province') },
    { text: '同行业', points: 10, holds: share(businesses) },
    { text: '同职业', points: 5, holds: agree('title') },
    { text: '同公司', points: 5, holds: agree('company') },
    { text: '目标一致', points: 5, holds: share(identities) },
  ].filter(({ holds }) => holds)
}

const normalize = (value: unknown): string =>
  value == null
    ? ''
    : String(value as string)
        .trim()
        .toLowerCase()

/**
 * Uses `||` so that a blank `business1` also falls back. Position doesn't matter: one user's first
 * business may equal the other's second.
 */
const businesses = ({ business1, business, business2 }: MatchProfile): string[] =>
  [normalize(business1) || normalize(business), normalize(business2)].filter(Boolean)

function identities({ identities, identity }: MatchProfile): string[] {
  // An array in `identities` wins even if it is empty; otherwise `identity` comes first.
  const given = Array.isArray(identities) ? identities : identity || identities
  // Only text is split, as "展商/媒体" into two entries; entries of an array stay whole. The filter
  // removes the empty string that a missing value leaves.
  return (Array.isArray(given) ? given.map(normalize) : normalize(given).split(SEPARATORS)).filter(Boolean)
}
