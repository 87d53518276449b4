import { CITY_REGION_KEYWORDS, EXHIBITION_CATEGORY_KEYWORDS } from './words'

export interface RegionHint {
  name: string
  /** The city in the text that belongs to the region. */
  keyword: string
}

const MAX_HINTS = 3
const SEARCHED_CHARS = 300
const MAX_COUNTED_OCCURRENCES = 5
const TITLE_WEIGHT = 3

/** Longest names first: short ones are more often part of another word, as "中山" in "中山路". */
const CITIES: RegionHint[] = CITY_REGION_KEYWORDS.flatMap(([name, cities]) =>
  cities.split(' ').map((keyword) => ({ name, keyword })),
).sort((one, other) => other.keyword.length - one.keyword.length)

/** Finds likely regions in an exhibition's name and address, or else at the start of the text. */
export function regionHints(places: string, text: string): RegionHint[] {
  const hints = hintsIn(places)
  return hints.length ? hints : hintsIn(text.slice(0, SEARCHED_CHARS))
}

function hintsIn(text: string): RegionHint[] {
  const hints = new Map<string, RegionHint>()
  for (const hint of CITIES)
    if (text.includes(hint.keyword) && !hints.has(hint.name)) hints.set(hint.name, hint)
  return [...hints.values()].slice(0, MAX_HINTS)
}

/** Finds likely categories, best match first. */
export function categoryHints(title: string, text: string): string[] {
  const scoreOf = (keyword: string): number =>
    (title.includes(keyword) ? TITLE_WEIGHT : 0) +
    Math.min(MAX_COUNTED_OCCURRENCES, text.split(keyword).length - 1)
  return EXHIBITION_CATEGORY_KEYWORDS.map(([name, keywords]) => ({
    name,
    score: keywords.split(' ').reduce((sum, keyword) => sum + scoreOf(keyword), 0),
  }))
    .filter(({ score }) => score > 0)
    .sort((one, other) => other.score - one.score)
    .slice(0, MAX_HINTS)
    .map(({ name }) => name)
}
