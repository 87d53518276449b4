import { htmlToParagraphs } from '#shared/htmlText'
import { bodyOf, type PostRecord } from './record'

/** A part of a post with a heading of its own. The server may send types that the app does not show. */
export interface PostSection {
  type: 'observation' | 'summary' | 'infolist' | (string & {})
  title?: string
  /** Of "observation" and "infolist". */
  items?: SectionItem[]
  /** Of "summary". */
  content?: string
  extraNote?: string
  /** Of "infolist". */
  iconUrl?: string
}

export interface SectionItem {
  /** Of "observation". */
  title?: string
  content?: string[]
  conclusion?: string
  /** Of "infolist". */
  label?: string
  value?: string
  tag?: string
}

/** An exhibition as the post names it; the names of the fields have changed over time. */
export interface ExhibitionRecord {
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

export function exhibitionInfo(show: ExhibitionRecord): ExhibitionInfo {
  return {
    name: show.showname || show.name || '',
    address: show.addr || show.address || '',
    reservation: show.reservation || '线上预约或者现场预约都行',
    isFree: Boolean(show.isFree),
    time: show.showtime || show.stime || '',
  }
}

export interface PostBody {
  paragraphs: string[]
  sections: PostSection[]
}

/**
 * The text of a post and its sections: those that the server sends, else those that the author has marked
 * in the text by headings ("### "). What a section shows is not told twice.
 */
export function readBody(post: PostRecord): PostBody {
  const fromServer = parseExtraData(post.extraData)
  const markdown = post.othername || post.content || ''
  if (fromServer.length || !markdown.includes('###'))
    return { paragraphs: htmlToParagraphs(bodyOf(post)), sections: fromServer }

  const { sections, rest } = parseMarkdown(markdown)
  return { paragraphs: htmlToParagraphs(rest.join('\n')), sections }
}

function parseExtraData(data: PostRecord['extraData']): PostSection[] {
  try {
    const list: unknown = typeof data === 'string' ? JSON.parse(data) : data
    return Array.isArray(list) ? (list as PostSection[]) : []
  } catch {
    return []
  }
}

/** Splits a text with headings. `rest` are the lines that no section shows in full. */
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

/** Whether the section shows all that the line says. */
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
    return item.content!.length > 0 || !text.includes(':') // a title alone has lost what follows its colon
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
