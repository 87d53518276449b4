import { findStoredSaves } from '@/api/publishing'
import * as locks from '@/platform/locks'
import * as storage from '@/platform/storage'
import { localDataOwner } from '@/utils/login/session'
import { withFallback, withTimeout } from '@/utils/withTimeout'
import type { SaveVersions } from './saveVersions'
import {
  type DraftMarks,
  draftKeyOf,
  fieldsOf,
  idsIn,
  newestFirst,
  type LocalDraft,
  readDraft,
  serverStateOf,
} from './localDrafts'

export interface StoredDraft {
  fields: LocalDraft
  /** The address of the page on which it was written. */
  begunAt?: string
  /** It was begun as new, and is not out yet. */
  isNew: boolean
  /** 0 as long as it has none, or none that the phone has heard of. */
  entryId: number
  saves: SaveVersions
}

/** The names of saves that have arrived: true while their entry is still there. Undefined when nobody can say. */
export type StoredSaves = Record<string, boolean> | undefined

/** A window that was just closed, or loads anew, takes a moment to let go of its draft. */
const LOCK_TIMEOUT_MS = 500

/** What is being sent, by the key of its draft: nobody is offered that, unless it fails. */
const sendingDrafts = new Map<string, Promise<unknown>>()

/**
 * The unfinished forms of one kind that a user has on this device, each under an id of its own. An open form holds one of
 * them, and no other window offers that.
 */
export class DraftStore {
  private lockedKey = ''
  private lockAcquired?: Promise<void>

  constructor(
    private readonly kind: string,
    /** The session may end while the form is open: its text still belongs to this user. */
    private readonly owner = localDataOwner(),
  ) {}

  /** Its user has left this device. */
  get hasOwnerLoggedOut(): boolean {
    return Boolean(this.owner) && this.owner !== localDataOwner()
  }

  save(id: string, fields: LocalDraft, marks: DraftMarks): void {
    storage.set(this.keyOf(id), { ...fields, ...marks, keptAt: Date.now() })
    void this.lock(id)
  }

  has(id: string): boolean {
    return storage.get(this.keyOf(id)) !== null
  }

  read(id: string): StoredDraft {
    const draft = readDraft(this.keyOf(id))
    return { ...serverStateOf(draft, id), begunAt: draft.begunAt, fields: fieldsOf(draft) }
  }

  remove(id: string): void {
    try {
      storage.remove(this.keyOf(id))
    } catch {
      // a blocked store keeps no drafts
    }
  }

  /** What was left here and is not on its way, the last first. */
  unsentIds(): string[] {
    const ids = idsIn(storage.keys(), this.kind, this.owner)
    return newestFirst(ids, this.kind, this.owner).filter((id) => !this.isSending(id))
  }

  /** What is known to be out elsewhere is found again over its entry. */
  newFormIds(): string[] {
    return this.unsentIds().filter((id) => {
      const { isNew, entryId, saves } = this.read(id)
      return isNew && !(entryId && saves.knows)
    })
  }

  /** What was left over this entry, also by a form that never heard its id. */
  idsOfEntry(entryId: number, version: string): string[] {
    return this.unsentIds().filter((id) => {
      const draft = this.read(id)
      return draft.entryId === entryId || draft.saves.names.includes(version)
    })
  }

  async findStoredSaves(ids: string[]): Promise<StoredSaves> {
    const versions = ids.flatMap((id) => this.read(id).saves.names)
    return versions.length ? withFallback(undefined, findStoredSaves(versions)) : {}
  }

  /** Resolves once no other window has it open, with false when this form has gone on to another meanwhile. */
  async lock(id: string): Promise<boolean> {
    const key = id && this.keyOf(id)
    if (key !== this.lockedKey) {
      locks.release(this.lockedKey)
      this.lockedKey = key
      this.lockAcquired = key ? locks.acquire(key) : undefined
    }
    await this.lockAcquired
    return key === this.lockedKey
  }

  /** Holds it, unless another window has it open, or has sent it meanwhile. */
  async tryLock(id: string): Promise<boolean> {
    return (await withTimeout(this.lock(id), LOCK_TIMEOUT_MS, false)) && this.has(id)
  }

  markSending(id: string, request: Promise<unknown>): void {
    sendingDrafts.set(this.keyOf(id), request)
  }

  markSent(id: string): void {
    sendingDrafts.delete(this.keyOf(id))
  }

  isSending(id: string): boolean {
    return sendingDrafts.has(this.keyOf(id))
  }

  async waitUntilSent(ids: string[]): Promise<void> {
    await Promise.allSettled(ids.map((id) => sendingDrafts.get(this.keyOf(id))))
  }

  /** What an earlier form still sends: something new, or over this entry. */
  sendingIds(entryId = 0): string[] {
    return idsIn([...sendingDrafts.keys()], this.kind, this.owner).filter((id) => {
      const draft = this.read(id)
      return entryId ? draft.entryId === entryId : draft.isNew
    })
  }

  private keyOf(id: string): string {
    return draftKeyOf(this.kind, id, this.owner || localDataOwner())
  }
}
