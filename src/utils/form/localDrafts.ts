import * as files from '@/platform/files'
import * as storage from '@/platform/storage'
import { type SaveVersions, noVersions, rebaseOn } from './saveVersions'

/** Values of a form as stored on the device, by the names of its page's fields. */
export type LocalDraft = Record<string, unknown>

/** Metadata stored beside the fields of a draft. */
export interface DraftMetadata {
  /** URL of the form's page, with its query. */
  begunAt?: string
  /** When the draft was last stored on the device, in epoch ms. */
  keptAt?: number
  /** Begun as a new entry that isn't published yet. */
  isNew?: boolean
  /** Id of the entry on the server, once it is known. */
  entryId?: number
  /** Earlier app versions stored `heard`, the last known version id, and `sent`, the ids sent since. */
  saves?: SaveVersions & { heard?: string; sent?: string[] }
  /** Older formats: `over` is the version on the server, `sentForm` a hash of what was published. */
  over?: string
  isSent?: boolean
  sentForm?: string
}

const LOCAL_FILE = /^(blob:|_doc\/)/
const RANDOM_ID = /^[0-9a-f]{32}$/
const ENTRY_ID = /^\d{1,16}$/

export const draftKeyOf = (key: string, id: number | string, owner: string): string =>
  ['post_local_draft', key, id, owner].filter(Boolean).join('_')

/**
 * Ids of the user's drafts for one kind of form, among these storage keys. Earlier app versions used the entry's id,
 * if there was one.
 */
export function idsIn(draftKeys: string[], key: string, owner: string): string[] {
  const [prefix = '', suffix = ''] = draftKeyOf(key, '|', owner).split('|')
  return draftKeys
    .filter((draftKey) => draftKey.startsWith(prefix) && draftKey.endsWith(suffix))
    .map((draftKey) => draftKey.slice(prefix.length, draftKey.length - suffix.length))
    .filter((id) => RANDOM_ID.test(id) || ENTRY_ID.test(id))
}

/** The existing drafts among these, newest first. */
export function newestFirst(ids: string[], key: string, owner: string): string[] {
  const keptAt = (id: string): number => Number(readDraft(draftKeyOf(key, id, owner)).keptAt) || 0
  return ids.filter(keptAt).sort((one, other) => keptAt(other) - keptAt(one))
}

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
}: DraftMetadata): LocalDraft => fields

export function readDraft(draftKey: string): LocalDraft & DraftMetadata {
  const draft = storage.get(draftKey)
  return isRecord(draft) ? draft : {}
}

/**
 * What a draft knows about its entry on the server, also in older formats. One of these used the draft's id as the
 * version id of all saves.
 */
export function serverStateOf(draft: DraftMetadata, id: string) {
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

/** Removes picked files that were never uploaded and no longer exist on the device. */
export function withoutLostFiles(value: unknown): any {
  if (Array.isArray(value)) return value.filter((item) => !isLost(item)).map(withoutLostFiles)
  if (!isRecord(value) || 'path' in value) return value
  const existing = Object.entries(value).filter(([, item]) => !isLost(item))
  return Object.fromEntries(existing.map(([name, item]) => [name, withoutLostFiles(item)]))
}

function isLost(value: unknown): boolean {
  const { path, src } = isRecord(value) ? value : { path: value, src: '' }
  return !src && typeof path === 'string' && LOCAL_FILE.test(path) && !files.exists(path)
}
