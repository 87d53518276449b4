/** The sign may directly follow Chinese text, but not a Latin letter or a digit, as in "a@b.com" and "C#". */
const MENTION_QUERY = /(?<![\w.+-])([@#])([^\s@#]{0,29})$/
/** A finished topic such as "#展会#": its second "#" starts no new one. */
const FINISHED_TOPIC = /#[^\s@#]+#/g

export interface MentionQuery {
  sign: '@' | '#'
  /** Without the sign. */
  name: string
}

/** Finds the mention or topic that the user is typing before the caret, such as "@小". */
export function mentionQueryIn(textBeforeCaret: string): MentionQuery | undefined {
  const [, sign, name] = MENTION_QUERY.exec(textBeforeCaret.replace(FINISHED_TOPIC, ' ')) ?? []
  return sign ? { sign: sign as MentionQuery['sign'], name } : undefined
}
