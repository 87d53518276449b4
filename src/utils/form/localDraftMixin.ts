import { defineComponent } from 'vue'
import * as files from '@/platform/files'
import * as storage from '@/platform/storage'
import { logger } from '@/utils/logger'
import { currentUserId, getToken } from '@/utils/login/session'

export type LocalDraft = Record<string, unknown>

/** A form may add this to hear of a restored draft. */
interface LocalDraftHost {
  onLocalDraftRestored?(draft: LocalDraft): void
}

const TOKEN_CHARACTERS = 24
const LOCAL_FILE = /^(blob:|_doc\/)/

/**
 * Keeps an unfinished form on the device until it is sent. The form overrides `localDraftKey` and
 * `localDraftFields`, calls `restoreLocalDraft` when it opens empty and `markLocalDraftSubmitted` when sent.
 */
export const localDraftMixin = defineComponent({
  data() {
    return {
      /** Set by a form that edits a stored record. */
      _localDraftDisabled: false,
      _localDraftSubmitted: false,
      _localDraftRestored: false,
      /** The session may end while the form is open: its text still belongs to this user. */
      _localDraftOwner: draftOwner(),
    }
  },

  onHide() {
    this.saveLocalDraft()
  },

  onUnload() {
    this.saveLocalDraft()
  },

  methods: {
    /** The form's name in the store; empty: no drafts. */
    localDraftKey(): string {
      return ''
    },

    /** The names of the page's own fields to keep. */
    localDraftFields(): string[] {
      return []
    },

    /** Whether there is nothing worth keeping. */
    localDraftEmpty(draft: LocalDraft): boolean {
      return !Object.values(draft).some(countsAsInput)
    },

    saveLocalDraft(): void {
      const key = this._localDraftStorageKey()
      if (!key || this._localDraftSubmitted || this._localDraftDisabled) return

      const page = this as unknown as LocalDraft
      const fields = this.localDraftFields().filter((name) => page[name] !== undefined)
      const draft = Object.fromEntries(fields.map((name) => [name, page[name]]))
      if (this.localDraftEmpty(draft)) {
        if (this._localDraftRestored) this.clearLocalDraft() // else it was never offered to the user
        return
      }
      try {
        storage.set(key, draft)
      } catch (error) {
        logger.warn('[localDraft] 本地草稿保存失败', error)
      }
    },

    /** Fills the form, once. `skip` names the fields that were filled otherwise. False: nothing was set. */
    restoreLocalDraft({ skip = [] }: { skip?: string[] } = {}): boolean {
      const key = this._localDraftStorageKey()
      if (this._localDraftRestored) return false

      this._localDraftRestored = true
      const draft = key && !this._localDraftDisabled ? readDraft(key) : {}
      const fields = Object.entries(draft).filter(([name, value]) => !skip.includes(name) && !isLost(value))
      for (const [name, value] of fields)
        (this as unknown as LocalDraft)[name] = Array.isArray(value)
          ? value.filter((item) => !isLost(item))
          : value

      if (fields.length) (this as LocalDraftHost).onLocalDraftRestored?.(draft)
      return fields.length > 0
    },

    clearLocalDraft(): void {
      const key = this._localDraftStorageKey()
      try {
        if (key) storage.remove(key)
      } catch {
        // a blocked store keeps no drafts
      }
    },

    /** The form has reached the server: leaving the page must not store it again. */
    markLocalDraftSubmitted(): void {
      this._localDraftSubmitted = true
      this.clearLocalDraft()
    },

    resumeLocalDraftSaving(): void {
      this._localDraftSubmitted = false
    },

    _localDraftStorageKey(): string {
      const owner = this._localDraftOwner || draftOwner()
      return (
        this.localDraftKey() && ['post_local_draft', this.localDraftKey(), owner].filter(Boolean).join('_')
      )
    },
  },
})

function draftOwner(): string {
  const token = getToken()
  return currentUserId() || (token && `t${token.slice(0, TOKEN_CHARACTERS)}`)
}

function readDraft(key: string): LocalDraft {
  try {
    const stored = storage.get(key)
    const draft = typeof stored === 'string' ? JSON.parse(stored) : stored
    return draft && typeof draft === 'object' && !Array.isArray(draft) ? draft : {}
  } catch {
    return {}
  }
}

function countsAsInput(value: unknown): boolean {
  return value && typeof value === 'object' ? Object.keys(value).length > 0 : Boolean(value)
}

/** A picked file that was not uploaded and is gone from the device. */
function isLost(value: unknown): boolean {
  const { path, src } = (typeof value === 'string' ? { path: value } : (value ?? {})) as Record<
    string,
    unknown
  >
  return !src && typeof path === 'string' && LOCAL_FILE.test(path) && !files.exists(path)
}
