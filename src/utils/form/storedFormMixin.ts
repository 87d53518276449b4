import { defineComponent } from 'vue'
import { logger } from '@/utils/logger'
import { type LocalDraft, localDraftMixin } from './localDraftMixin'

/** What the form brings along. */
interface StoredForm {
  /** Fills the form with what the server has. */
  loadRecord(id: number): Promise<void>
}

const KEEP_MS = 1000

/**
 * A form for something new, or for what the server has. The page calls `openForm` when it loads, and names its own
 * fields in `localDraftFields`: what stands in them outlives the app until it is saved. `key` names the unfinished
 * form on the device.
 */
export const storedFormMixin = (key: string) =>
  defineComponent({
    mixins: [localDraftMixin],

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

    beforeUnmount() {
      clearTimeout(this.draftTimer)
    },

    methods: {
      /** `skip` names fields that the page fills itself. */
      async openForm(id: string | undefined, skip: string[] = []): Promise<void> {
        this.savedForm = this.formNow()
        this.openedId = this.draftId = parseInt(id ?? '') || 0
        if (this.openedId) await this.loadStored()
        else this.restoreLocalDraft({ skip })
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
        this.draftId = id
        this.savedForm = this.formNow()
        this.clearLocalDraft()
      },

      localDraftKey(): string {
        return this.openedId ? `${key}_${this.openedId}` : key
      },

      localDraftEmpty(draft: LocalDraft): boolean {
        return asText(draft) === this.savedForm
      },

      formNow(): string {
        const page = this as unknown as LocalDraft
        return asText(Object.fromEntries(this.localDraftFields().map((name) => [name, page[name]])))
      },
    },
  })

/** The id comes with the first save, and is no change. */
const asText = ({ draftId: _id, ...form }: LocalDraft): string => JSON.stringify(form)
