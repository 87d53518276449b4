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
const LETTING_GO_MS = 500

/** What is being sent, by the key of its draft: nobody is offered that, unless it fails. */
const onItsWay = new Map<string, Promise<unknown>>()

/**
 * The unfinished forms of one kind that a user has on this device, each under an id of its own. An open form holds one of
 * them, and no other window offers that.
 */
export class DraftStore {
  private held = ''
  private isOurs?: Promise<void>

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
  idsOver(entryId: number, name: string): string[] {
    return this.unsentIds().filter((id) => {
      const kept = this.read(id)
      return kept.entryId === entryId || kept.saves.names.includes(name)
    })
  }

  async findStoredSaves(ids: string[]): Promise<StoredSaves> {
    const names = ids.flatMap((id) => this.read(id).saves.names)
    return names.length ? withFallback(undefined, findStoredSaves(names)) : {}
  }

  /** Resolves once no other window has it open, with false when this form has gone on to another meanwhile. */
  async lock(id: string): Promise<boolean> {
    const key = id && this.keyOf(id)
    if (key !== this.held) {
      locks.release(this.held)
      this.held = key
      this.isOurs = key ? locks.acquire(key) : undefined
    }
    await this.isOurs
    return key === this.held
  }

  /** Holds it, unless another window has it open, or has sent it meanwhile. */
  async tryLock(id: string): Promise<boolean> {
    return (await withTimeout(this.lock(id), LETTING_GO_MS, false)) && this.has(id)
  }

  markSending(id: string, sendingIds: Promise<unknown>): void {
    onItsWay.set(this.keyOf(id), sendingIds)
  }

  markSent(id: string): void {
    onItsWay.delete(this.keyOf(id))
  }

  isSending(id: string): boolean {
    return onItsWay.has(this.keyOf(id))
  }

  async waitUntilSent(ids: string[]): Promise<void> {
    await Promise.allSettled(ids.map((id) => onItsWay.get(this.keyOf(id))))
  }

  /** What an earlier form still sends: something new, or over this entry. */
  sending(entryId = 0): string[] {
    return idsIn([...onItsWay.keys()], this.kind, this.owner).filter((id) => {
      const kept = this.read(id)
      return entryId ? kept.entryId === entryId : kept.isNew
    })
  }

  private keyOf(id: string): string {
    return draftKeyOf(this.kind, id, this.owner || localDataOwner())
  }
}
