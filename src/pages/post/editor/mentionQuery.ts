/**
 * A name that somebody is typing: "@小" at the end of what stands before the caret. Chinese has no space before the
 * sign, but in "a@b.com" or "C#" it is none.
 */
const MENTION_QUERY = /(?<![\w.+-])([@#])([^\s@#]{0,29})$/
/** A finished topic, "#展会#": its second sign begins no new one. */
const FINISHED_TOPIC = /#[^\s@#]+#/g

export interface MentionQuery {
  sign: '@' | '#'
  /** Without the sign. */
  name: string
}

export function mentionQueryIn(textBeforeCaret: string): MentionQuery | undefined {
  const [, sign, name] = MENTION_QUERY.exec(textBeforeCaret.replace(FINISHED_TOPIC, ' ')) ?? []
  return sign ? { sign: sign as MentionQuery['sign'], name } : undefined
}
