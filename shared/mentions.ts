/** "#展台设计#" in a text leads to a topic. */
export const TOPIC_PATTERN = /#([^#\r\n]{1,30})#/g

/** "@小舟" leads to a user, an address such as "li@firm.com" to none. */
export const MENTION_PATTERN = /@(?<!\w@(?=[\w-]+\.\w))([\w\u4e00-\u9fa5·\-.．]{1,30})/g

/** Where a name may end: no letter follows, not even behind a point, as in an address. */
const NAME_END = /(?<=\S)(?![·\-.．]*[\p{L}\p{N}_])/gu

/**
 * The names that each "@" of a text may begin, the longest first: names hold blanks and emoji, and nothing tells where
 * one ends. "@Anna Li 来了" may call "Anna Li 来了", "Anna Li" or "Anna". Behind the first `most` nothing is read.
 */
export function mentionCandidates(text: string, max: number): string[][] {
  const mentions: string[][] = []
  for (const [, after] of text.matchAll(/@([^@\r\n]{1,30})/gu)) {
    mentions.push([...after.matchAll(NAME_END)].map(({ index }) => after.slice(0, index)).reverse())
    if (mentions.length === max) break
  }
  return mentions
}

/** The first names that a pattern finds, each once. */
export function matchedNames(text: string, pattern: typeof TOPIC_PATTERN, max: number): string[] {
  const names = new Set<string>()
  for (const [, name] of text.matchAll(pattern)) {
    if (name.trim()) names.add(name.trim())
    if (names.size === max) break
  }
  return [...names]
}
