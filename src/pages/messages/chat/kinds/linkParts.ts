/** In printable ASCII, since people write on in Chinese without a space. What ends a sentence ends the link. */
const WEB_LINK = /(https?:\/\/[!-~]*[\w/=&#%~+-])/i
const PAGE_LINK = /^\s*\/pages\/\S+\s*$/

/** A text in parts, of which every second one is a link. A page of the app is one when it stands alone. */
export const linkParts = (text: string): string[] =>
  PAGE_LINK.test(text) ? ['', text] : text.split(WEB_LINK)
