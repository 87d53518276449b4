import { resolveMediaUrl } from '@/utils/media/mediaUrl'
import { IMG_TAG, pickImageSrc, readHtmlAttr } from '@/utils/text/htmlImages'
import { htmlToParagraphs } from '#shared/htmlText'
import { bodyOf, type PostRecord } from './record'

/** A section of a post with its own heading. The app ignores types that it doesn't know. */
export interface PostSection {
  type: 'observation' | 'summary' | 'infolist' | (string & {})
  title?: string
  /** For "observation" and "infolist". */
  items?: SectionItem[]
  /** For "summary". */
  content?: string
  extraNote?: string
  /** For "infolist". */
  iconUrl?: string
}

export interface SectionItem {
  /** For "observation". */
  title?: string
  content?: string[]
  conclusion?: string
  /** For "infolist". */
  label?: string
  value?: string
  tag?: string
}

/** An exhibition within a post. Older posts have other field names. */
export interface PostExhibitionRecord {
  showname?: string
  name?: string
  addr?: string
  address?: string
  reservation?: string
  isFree?: unknown
  showtime?: string
  stime?: string
}

export interface ExhibitionInfo {
  name: string
  address: string
  reservation: string
  isFree: boolean
  time: string
}

export function exhibitionInfo(show: PostExhibitionRecord): ExhibitionInfo {
  return {
    name: show.showname || show.name || '',
    address: show.addr || show.address || '',
    reservation: show.reservation || '线上预约或者现场预约都行',
    isFree: Boolean(show.isFree),
    time: show.showtime || show.stime || '',
  }
}

/** A picture within the text, such as a sticker. */
export interface InlinePicture {
  src: string
  /** As in an `img` tag: "200px", "100%". */
  width: string
}

export interface PostBody {
  paragraphs: (string | InlinePicture)[]
  sections: PostSection[]
}

/**
 * Reads a post's text and sections. If the server sends no sections, they are parsed from Markdown headings
 * ("### ") in the text, and the paragraphs contain only the rest.
 */
export function readBody(post: PostRecord): PostBody {
  const fromServer = parseExtraData(post.extraData)
  const markdown = post.othername || post.content || ''
  if (fromServer.length || !markdown.includes('###'))
    return { paragraphs: paragraphsOf(bodyOf(post)), sections: fromServer }

  const { sections, rest } = parseMarkdown(markdown)
  return { paragraphs: paragraphsOf(rest.join('\n')), sections }
}

/** The captured `img` tags remain in the result of `split`. */
const PICTURE = new RegExp(`(${IMG_TAG.source})`, 'gi')

const paragraphsOf = (html: string): PostBody['paragraphs'] =>
  html.split(PICTURE).flatMap((piece, i): PostBody['paragraphs'] => {
    if (i % 2 === 0) return htmlToParagraphs(piece)
    const src = pickImageSrc(piece).replaceAll('&amp;', '&')
    return src ? [{ src: resolveMediaUrl(src), width: readHtmlAttr(piece, 'width') }] : []
  })

function parseExtraData(data: PostRecord['extraData']): PostSection[] {
  try {
    const list: unknown = typeof data === 'string' ? JSON.parse(data) : data
    return Array.isArray(list) ? (list as PostSection[]) : []
  } catch {
    return []
  }
}

/** `rest` holds the lines that no section shows in full. */
function parseMarkdown(body: string): { sections: PostSection[]; rest: string[] } {
  const sections: PostSection[] = []
  const rest: string[] = []
  for (const line of body.split('\n').filter((text) => text.trim())) {
    const text = line.trim()
    if (text.startsWith('### ')) sections.push(createSection(text.slice(4).trim()))
    else if (!addToSection(sections.at(-1), line, text)) rest.push(text.replace(/^- \*+([^*]+)\*+/, '$1'))
  }
  return { sections, rest }
}

function createSection(title: string): PostSection {
  if (/观察|核心/.test(title)) return { type: 'observation', title, items: [] }
  if (/总结|结论/.test(title)) return { type: 'summary', title, content: '' }
  return { type: 'infolist', title, items: [] }
}

/** Returns whether the section shows the whole line. */
function addToSection(section: PostSection | undefined, line: string, text: string): boolean {
  if (section?.type === 'summary') {
    if (text.startsWith('>')) section.extraNote = text.slice(1).trim()
    else section.content = section.content ? `${section.content}\n${text}` : text
    return true
  }
  if (section?.type !== 'observation') return false

  const items = section.items!
  const last = items.at(-1)
  if (/^- \*/.test(text)) {
    const item = parseItem(text)
    items.push(item)
    // An item without content doesn't show the text after a colon.
    return item.content!.length > 0 || !text.includes(':')
  }
  if (last && line.startsWith('  ')) continueItem(last, text.replace(/^[-*]\s*/, ''))
  else return false
  return true
}

/** "- **title**：*content*", or a title alone. */
function parseItem(text: string): SectionItem {
  const [, title, content] = /^[-*] *\**([^*\s][^*]*)\**[：:]\*(.+)\*$/.exec(text) ?? []
  if (title) return { title: title.trim(), content: [content.trim()] }

  const [bareTitle] = text.replace(/^[-*] *\**/, '').split(':', 1)
  return { title: bareTitle.trimEnd().replace(/\*+$/, '').trim(), content: [] }
}

function continueItem(item: SectionItem, text: string): void {
  if (text.startsWith('结论')) item.conclusion = text.replace(/^[结论：:\s]+/, '')
  else item.content!.push(text)
}
