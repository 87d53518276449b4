import { infoList } from './infoList'
import { privacy } from './privacy'
import { service } from './service'
import { shareList } from './shareList'
import type { LegalDoc } from './types'

export * from './types'

/** The built-in legal documents. They are long, so only the pages that show them may import this. */
export const LEGAL_DOCS: Record<string, LegalDoc | undefined> = Object.fromEntries(
  [service, privacy, infoList, shareList].map((doc) => [doc.code, doc]),
)

export const EMPTY_DOC: LegalDoc = {
  code: '',
  navTitle: '',
  layout: 'doc',
  docTitle: '',
  metaLine: '',
  intro: '',
  blocks: [],
  footNote: '',
}
