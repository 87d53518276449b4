/** Pattern of a stored file's key: a random id with an extension. */
export const KEY_PATTERN = '[0-9a-f]{32}(?:_cover)?\\.[a-z0-9]{1,5}'

/** Distinct keys of stored files in a text. */
export const fileKeysIn = (text: string): string[] => [...new Set(text.match(new RegExp(KEY_PATTERN, 'g')))]
