/** A topic, such as "#展台设计#". */
export const TOPIC_PATTERN = /#([^#\r\n]{1,30})#/g

/** A mention, such as "@小舟", but not the "@" of an address such as "li@firm.com". */
export const MENTION_PATTERN = /@(?<!\w@(?=[\w-]+\.\w))([\w\u4e00-\u9fa5·\-.．]{1,30})/g

/** Possible end of a name. No letter or digit follows, even after a dot or hyphen: "@firm.com" isn't "@firm". */
const NAME_END = /(?<=\S)(?![·\-.．]*[\p{L}\p{N}_])/gu

/**
 * The possible names after each "@" of a text, the longest first. Names may contain spaces and emoji, so their end is
 * ambiguous: "@Anna Li 来了" mentions "Anna Li 来了", "Anna Li" or "Anna". Reads only the first `max` mentions.
 */
export function mentionCandidates(text: string, max: number): string[][] {
  const mentions: string[][] = []
  for (const [, after] of text.matchAll(/@([^@\r\n]{1,30})/gu)) {
    mentions.push([...after.matchAll(NAME_END)].map(({ index }) => after.slice(0, index)).reverse())
    if (mentions.length === max) break
  }
  return mentions
}

/** Which of these names a text mentions. If it mentions "Anna Li", that isn't a mention of "Anna". */
export function mentionedNames(text: string, names: string[]): Set<string> {
  let rest = text
  const longestFirst = [...new Set(names)].sort((a, b) => b.length - a.length)
  return new Set(
    longestFirst.filter((name) => {
      const before = rest
      rest = rest.replaceAll(`@${name}`, '\n')
      return rest !== before
    }),
  )
}

/** The first `max` different names that a pattern finds. */
export function matchedNames(text: string, pattern: typeof TOPIC_PATTERN, max: number): string[] {
  const names = new Set<string>()
  for (const [, name] of text.matchAll(pattern)) {
    if (name.trim()) names.add(name.trim())
    if (names.size === max) break
  }
  return [...names]
}
