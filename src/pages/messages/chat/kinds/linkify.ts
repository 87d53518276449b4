import { resolveAppUrl } from '@/utils/page/appLinks'

/**
 * A web link within a text. Only printable ASCII, since Chinese text may follow without a space. Excludes
 * punctuation at the end, and a bracket that was opened before the link.
 */
const WEB_LINK = /(https?:\/\/(?:[!-'*-~]|\([!-'*-~]*\))*(?:[\w/=&#%~+-]|\([!-'*-~]*\)))/i
/**
 * A text that is only a link. It may contain Chinese, but not right after a letter or digit: there the
 * sentence goes on.
 */
const SINGLE_LINK =
  /^\s*https?:\/\/(?!\S*(?:\w\p{Script=Han}|[\u3000-\u303f\uff00-\uffef]))\S*[\p{L}\p{N}/=&#%~+)-]\s*$/iu
const SINGLE_PATH = /^\s*\/\S+\s*$/

/**
 * Splits a text into plain text and links, which alternate. An app path only counts if it is the whole text.
 */
export const linkify = (text: string): string[] =>
  SINGLE_LINK.test(text) || (SINGLE_PATH.test(text) && resolveAppUrl(text))
    ? ['', text]
    : text.split(WEB_LINK)
