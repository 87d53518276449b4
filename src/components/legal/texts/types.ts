export interface LegalSection {
  type: 'section'
  heading?: string
  /** Paragraphs are separated by an empty line; clauses and bullet points are part of the text. */
  text?: string
}

export interface LegalItem {
  title: string
  /** Occasion on which the item is shared. */
  status?: string
  desc?: string
}

export interface LegalGroup {
  type: 'group'
  title: string
  tag?: string
  tagType?: 'red' | 'blue' | 'gray' | ''
  desc?: string
  items: LegalItem[]
}

export interface LegalNotice {
  type: 'notice'
  title?: string
  text?: string
}

export type LegalDocBlock = LegalSection | LegalGroup | LegalNotice

/** A legal document, built in or from the server. */
export interface LegalDoc {
  code: string
  navTitle: string
  layout: 'doc' | 'list'
  docTitle: string
  metaLine: string
  intro: string
  blocks: LegalDocBlock[]
  footNote: string
}
