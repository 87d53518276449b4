import { resolveAppUrl } from '@/utils/page/appLinks'

/**
 * In printable ASCII, since people write on in Chinese without a space. What ends a sentence ends the link, and so does a
 * bracket that was opened before it.
 */
const WEB_LINK = /(https?:\/\/(?:[!-'*-~]|\([!-'*-~]*\))*(?:[\w/=&#%~+-]|\([!-'*-~]*\)))/i
/** Nothing but an address. It may have Chinese words, though not right behind a letter or digit: there people write on. */
const SINGLE_LINK =
  /^\s*https?:\/\/(?!\S*(?:\w\p{Script=Han}|[\u3000-\u303f\uff00-\uffef]))\S*[\p{L}\p{N}/=&#%~+)-]\s*$/iu
const SINGLE_PATH = /^\s*\/\S+\s*$/

/** A text in parts, of which every second one is a link. A page of the app is one when it stands alone. */
export const linkify = (text: string): string[] =>
  SINGLE_LINK.test(text) || (SINGLE_PATH.test(text) && resolveAppUrl(text))
    ? ['', text]
    : text.split(WEB_LINK)
