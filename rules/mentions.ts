/** "#展台设计#" in a text leads to a topic. */
export const TOPIC = /#([^#\r\n]{1,30})#/g

/** "@小舟" leads to a user. */
export const USER = /@([\w\u4e00-\u9fa5·\-.．]{1,30})/g

/** The names that a pattern finds, each once. */
export const namesIn = (text: string, pattern: typeof TOPIC): string[] => [
  ...new Set([...text.matchAll(pattern)].map(([, name]) => name.trim()).filter(Boolean)),
]
