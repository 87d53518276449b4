import { findStoredSaves } from '@/api/publishing'
import * as locks from '@/platform/locks'
import * as storage from '@/platform/storage'
import { localDataOwner } from '@/utils/login/session'
import { withFallback, withTimeout } from '@/utils/withTimeout'
import type { SaveVersions } from './saveVersions'
import {
  type DraftMetadata,
  draftKeyOf,
  fieldsOf,
  idsIn,
  newestFirst,
  type LocalDraft,
  readDraft,
  serverStateOf,
} from './localDrafts'

/** A draft from storage; `DraftMetadata` explains its metadata. */
export interface StoredDraft {
  fields: LocalDraft
  begunAt?: string
  isNew: boolean
  /** Id of the entry on the server; 0 if there is none, or if a lost reply left it unknown. */
  entryId: number
  saves: SaveVersions
}

/**
 * The saves that have reached the server, by version id: true, or false if their entry has been deleted. Undefined if
 * the request failed.
 */
export type StoredSaves = Record<string, boolean> | undefined

/** Maximum wait for the lock of a draft: a tab that closes or reloads needs a moment to release it. */
const LOCK_TIMEOUT_MS = 500

/** Running requests by the storage key of their draft, which is only restored if the request fails. */
const sendingDrafts = new Map<string, Promise<unknown>>()

/**
 * Autosaved drafts of one kind of form, stored on the device for one user. An open form locks its draft, so that no
 * other tab restores it.
 */
export class DraftStore {
  private lockedKey = ''
  private lockAcquired?: Promise<void>

  constructor(
    private readonly kind: string,
    /** The user who opened the form: its drafts stay theirs if the session expires. */
    private readonly owner = localDataOwner(),
  ) {}

  get hasOwnerLoggedOut(): boolean {
    return Boolean(this.owner) && this.owner !== localDataOwner()
  }

  /** With a full storage, the draft lasts until the app ends. */
  save(id: string, fields: LocalDraft, metadata: DraftMetadata): void {
    storage.setWithFallback(this.keyOf(id), { ...fields, ...metadata, keptAt: Date.now() })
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
      // blocked storage contains no drafts
    }
  }

  /** Drafts that aren't being sent, newest first. */
  unsentIds(): string[] {
    const ids = idsIn(storage.keys(), this.kind, this.owner)
    return newestFirst(ids, this.kind, this.owner).filter((id) => !this.isSending(id))
  }

  /** Drafts to restore in an empty form: those of new entries, unless the user knows that the entry is public. */
  newFormIds(): string[] {
    return this.unsentIds().filter((id) => {
      const { isNew, entryId, saves } = this.read(id)
      return isNew && !(entryId && saves.knows)
    })
  }

  /** Drafts of an entry. After a lost reply, a draft lacks the entry's id and is found by its version id. */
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

  /**
   * Releases the locked draft, and locks this one once no other tab has it open; "" only releases. Resolves with
   * false if the form has locked another draft meanwhile.
   */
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

  /** Locks a draft. False if another tab has it open, or has sent or deleted it meanwhile. */
  async tryLock(id: string): Promise<boolean> {
    return (await withTimeout(this.lock(id), LOCK_TIMEOUT_MS, false)) && this.has(id)
  }

  markSending(id: string, request: Promise<unknown>): void {
    sendingDrafts.set(this.keyOf(id), request)
  }

  endSending(id: string): void {
    sendingDrafts.delete(this.keyOf(id))
  }

  isSending(id: string): boolean {
    return sendingDrafts.has(this.keyOf(id))
  }

  async waitWhileSending(ids: string[]): Promise<void> {
    await Promise.allSettled(ids.map((id) => sendingDrafts.get(this.keyOf(id))))
  }

  /** Drafts that earlier forms are still sending: of an entry, or by default of new ones. */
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
