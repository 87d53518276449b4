import * as files from '@/platform/files'
import * as storage from '@/platform/storage'
import { type SaveVersions, noVersions, rebaseOn } from './saveVersions'

/** What an unfinished form keeps on the device, by the names of its page's fields. */
export type LocalDraft = Record<string, unknown>

/** Beside the fields of a draft. */
export interface DraftMarks {
  /** The address of the page on which it was written. */
  begunAt?: string
  /** In ms. */
  keptAt?: number
  /** It was begun as new, and is not out yet. */
  isNew?: boolean
  /** The id of the entry that it writes, once that is known. */
  entryId?: number
  /** An earlier version kept the names apart: the one that the form had heard of last, and those sent since. */
  saves?: SaveVersions & { heard?: string; sent?: string[] }
  /** Earlier versions kept these in place of `saves`: what the server had, whether it was sent, and what was published. */
  over?: string
  isSent?: boolean
  sentForm?: string
}

const LOCAL_FILE = /^(blob:|_doc\/)/
const CLIENT_ID = /^[0-9a-f]{32}$/
const ENTRY_ID = /^\d{1,16}$/

export const draftKeyOf = (key: string, id: number | string, owner: string): string =>
  ['post_local_draft', key, id, owner].filter(Boolean).join('_')

/** The ids under which these drafts are kept. Earlier versions took that of the entry, where there was one. */
export function idsIn(draftKeys: string[], key: string, owner: string): string[] {
  const [prefix = '', suffix = ''] = draftKeyOf(key, '|', owner).split('|')
  return draftKeys
    .filter((draftKey) => draftKey.startsWith(prefix) && draftKey.endsWith(suffix))
    .map((draftKey) => draftKey.slice(prefix.length, draftKey.length - suffix.length))
    .filter((id) => CLIENT_ID.test(id) || ENTRY_ID.test(id))
}

/** Those of these forms that are kept, the one that was left last first. */
export function newestFirst(ids: string[], key: string, owner: string): string[] {
  const keptAt = (id: string): number => Number(readDraft(draftKeyOf(key, id, owner)).keptAt) || 0
  return ids.filter(keptAt).sort((one, other) => keptAt(other) - keptAt(one))
}

/** What stood in the form. */
export const fieldsOf = ({
  begunAt: _begun,
  keptAt: _at,
  isNew: _isNew,
  entryId: _entry,
  saves: _saves,
  over: _over,
  isSent: _sent,
  sentForm: _form,
  ...fields
}: DraftMarks): LocalDraft => fields

export function readDraft(draftKey: string): LocalDraft & DraftMarks {
  const draft = storage.get(draftKey)
  return isRecord(draft) ? draft : {}
}

/** How a draft stands to the server, also one that an earlier version has kept: there, one id named all saves of a form. */
export function serverStateOf(draft: DraftMarks, id: string) {
  const { isNew = false, entryId = 0, saves, over = '', isSent, sentForm } = draft
  if (saves) {
    const { heard = '', sent = [], names = [heard, ...sent].filter(Boolean), last, knows } = saves
    return { isNew, entryId, saves: { names, last, knows } }
  }
  if (ENTRY_ID.test(id)) return { isNew, entryId: Number(id), saves: rebaseOn(noVersions(), over) }
  const last = sentForm ? { name: id, words: sentForm, isPublished: true } : undefined
  return { isNew: true, entryId, saves: { ...noVersions(), names: isSent ? [id] : [], last } }
}

export const isRecord = (value: unknown): value is Record<string, unknown> =>
  typeof value === 'object' && value !== null && !Array.isArray(value)

/** A draft without the photos that have gone from the device. */
export function withoutLostFiles(value: unknown): any {
  if (Array.isArray(value)) return value.filter((item) => !isLost(item)).map(withoutLostFiles)
  if (!isRecord(value) || 'path' in value) return value
  const existing = Object.entries(value).filter(([, item]) => !isLost(item))
  return Object.fromEntries(existing.map(([name, item]) => [name, withoutLostFiles(item)]))
}

/** A picked file that was not uploaded and is gone from the device. */
function isLost(value: unknown): boolean {
  const { path, src } = isRecord(value) ? value : { path: value, src: '' }
  return !src && typeof path === 'string' && LOCAL_FILE.test(path) && !files.exists(path)
}
