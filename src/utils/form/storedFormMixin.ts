import { defineComponent } from 'vue'
import * as dialogs from '@/platform/dialogs'
import * as files from '@/platform/files'
import * as storage from '@/platform/storage'
import { logger } from '@/utils/logger'
import { keptUser } from '@/utils/login/session'

type LocalDraft = Record<string, unknown>

/** What the form brings along. */
interface StoredForm {
  /** Fills the form with what the server has. */
  loadRecord(id: number): Promise<void>
}

const KEEP_MS = 1000
/** Beside the fields: the address of the page on which the draft was written. */
const BEGUN_AT = 'begunAt'
const LOCAL_FILE = /^(blob:|_doc\/)/

/**
 * A form for something new, or for what the server has. The page calls `openForm` when it loads, and names its own
 * fields in `localDraftFields`: what stands in them outlives the app until it is saved. `key` names the unfinished
 * form on the device.
 */
export const storedFormMixin = (key: string) =>
  defineComponent({
    data() {
      return {
        /** What the form writes on the server; 0: nothing yet. */
        draftId: 0,
        /** What it was opened with. */
        openedId: 0,
        loading: false,
        loadFailed: false,
        /** The form as it was opened or last saved. */
        savedForm: '',
        /** What an earlier visit has left was offered, if there was anything. */
        isRestored: false,
        /** The session may end while the form is open: its text still belongs to this user. */
        draftOwner: keptUser(),
        draftTimer: undefined as ReturnType<typeof setTimeout> | undefined,
      }
    },

    created() {
      // A phone may end the app without a word.
      this.$watch(this.formNow, () => {
        clearTimeout(this.draftTimer)
        this.draftTimer = setTimeout(this.saveLocalDraft, KEEP_MS)
      })
    },

    onHide() {
      this.saveLocalDraft()
    },

    onUnload() {
      this.saveLocalDraft()
    },

    beforeUnmount() {
      clearTimeout(this.draftTimer)
    },

    methods: {
      /**
       * `skip` names fields that the page fills from its address. They are there already when the same address opens
       * again, as after a login or a restart: what has become of them since is in the draft.
       */
      async openForm(id: string | undefined, skip: string[] = []): Promise<void> {
        this.savedForm = this.formNow()
        this.openedId = this.draftId = parseInt(id ?? '') || 0
        if (this.openedId) await this.loadStored()
        else this.restoreLocalDraft(skip)
      },

      /** Until the record is in the form, nothing can be written over it. */
      async loadStored(): Promise<void> {
        this.loading = true
        this.loadFailed = false
        try {
          await (this as unknown as StoredForm).loadRecord(this.openedId)
          this.savedForm = this.formNow()
          this.restoreLocalDraft()
        } catch (error) {
          logger.error(`[${key}] 加载失败:`, error)
          this.loadFailed = true
        } finally {
          this.loading = false
        }
      },

      /** The server has the form as it stands. */
      formSaved(id: number): void {
        this.clearLocalDraft()
        this.draftId = id
        this.savedForm = this.formNow()
      },

      /** The names of the page's own fields to keep. */
      localDraftFields(): string[] {
        return []
      },

      /** What is changed after a save belongs to what was saved: the next new form must not write over that. */
      localDraftKey(): string {
        const id = this.draftId || ''
        const owner = this.draftOwner || keptUser()
        return ['post_local_draft', key, id, owner].filter(Boolean).join('_')
      },

      /** A form as it was opened or last saved leaves none, and only takes away what it has offered. */
      saveLocalDraft(): void {
        if (this.draftOwner && this.draftOwner !== keptUser()) return // its user has left this device

        const draft = this.draftNow()
        if (JSON.stringify(draft) === this.savedForm) {
          if (this.isRestored) this.clearLocalDraft()
          return
        }
        try {
          storage.set(this.localDraftKey(), { ...draft, [BEGUN_AT]: this.$page?.fullPath })
        } catch (error) {
          logger.warn(`[${key}] 本地草稿保存失败`, error)
        }
      },

      /** Fills the form. `skip` names the fields that the page fills otherwise. */
      restoreLocalDraft(skip: string[] = []): void {
        this.isRestored = true
        const { [BEGUN_AT]: begunAt, ...draft } = readDraft(this.localDraftKey())
        const skipped = begunAt && begunAt === this.$page?.fullPath ? [] : skip
        if (Object.values(draft).flat().some(isLost)) dialogs.toast('有图片已被系统清理，请重新添加')
        for (const [name, value] of Object.entries(draft))
          if (!skipped.includes(name) && !isLost(value))
            (this as unknown as LocalDraft)[name] = Array.isArray(value)
              ? value.filter((item) => !isLost(item))
              : value
      },

      clearLocalDraft(): void {
        try {
          storage.remove(this.localDraftKey())
        } catch {
          // a blocked store keeps no drafts
        }
      },

      draftNow(): LocalDraft {
        const page = this as unknown as LocalDraft
        return Object.fromEntries(this.localDraftFields().map((name) => [name, page[name]]))
      },

      formNow(): string {
        return JSON.stringify(this.draftNow())
      },
    },
  })

function readDraft(key: string): LocalDraft {
  try {
    const stored = storage.get(key)
    const draft = typeof stored === 'string' ? JSON.parse(stored) : stored
    return draft && typeof draft === 'object' && !Array.isArray(draft) ? draft : {}
  } catch {
    return {}
  }
}

/** A picked file that was not uploaded and is gone from the device. */
function isLost(value: unknown): boolean {
  const { path, src } = (typeof value === 'string' ? { path: value } : (value ?? {})) as Record<
    string,
    unknown
  >
  return !src && typeof path === 'string' && LOCAL_FILE.test(path) && !files.exists(path)
}
