import { normalizeHtml } from './document'

/** Elements that are lines of their own, also in a list item or a link. */
const BLOCK = /^(?:P|DIV|SECTION|BLOCKQUOTE|H\d)$/

/**
 * Converts pasted HTML to what the editor can hold. Numbers of lists and addresses of links become text. Images are
 * removed, since they belong to other sites; copies from a ProseMirror editor, such as this app's, keep them.
 */
export function pastedHtml(html: string): string {
  if (html.includes('data-pm-slice')) return normalizeHtml(html)
  const source = html.replace(/<img[^>]*>/gi, '')
  return normalizeHtml(/<(?:ol|a)[\s>]/i.test(source) ? withNumbersAndAddresses(source) : source)
}

function withNumbersAndAddresses(html: string): string {
  const { body } = new DOMParser().parseFromString(html, 'text/html')
  for (const list of body.querySelectorAll('ol')) {
    let number = list.start
    for (const item of list.querySelectorAll<HTMLLIElement>(':scope > li')) {
      number = item.value || number
      textStart(item).prepend(`${number++}. `)
    }
  }
  for (const link of body.querySelectorAll('a')) writeAddress(link)
  return body.innerHTML
}

function textStart(item: Element): Element {
  const [first] = [...item.childNodes].filter(({ textContent }) => textContent?.trim())
  return first instanceof Element && BLOCK.test(first.tagName) ? textStart(first) : item
}

/** "报名入口" becomes "报名入口 https://…", unless the text already is the address. */
function writeAddress(link: HTMLAnchorElement): void {
  const address = link.getAttribute('href') ?? ''
  const text = link.textContent.trim()
  if (!text || !/^https?:/i.test(address)) return

  const withoutScheme = address.replace(/^https?:\/\/(?:www\.)?/i, '')
  const isAddress =
    /^(?:https?:|www\.)\S*$/i.test(text) || (text.includes('.') && withoutScheme.startsWith(text))
  if (isAddress) link.textContent = address
  else link.append(BLOCK.test(link.lastElementChild?.tagName ?? '') ? `${address} ` : ` ${address} `)
}
