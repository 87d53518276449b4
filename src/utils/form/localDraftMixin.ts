import { defineComponent, markRaw } from 'vue'
import type { SaveVersionFields } from '@/api/publishing'
import * as dialogs from '@/platform/dialogs'
import * as files from '@/platform/files'
import { textHash } from '@/platform/textHash'
import { logger } from '@/utils/logger'
import { textOfDrafts } from '@/utils/login/userData'
import { randomId } from '@/utils/randomId'
import { forgetUploads } from '@/utils/media/uploadPictures'
import type { ApiError } from '@/utils/request'
import { askToSaveAsNew, askToOverwrite } from './conflictDialogs'
import { withDeepDefaults } from './deepDefaults'
import { type SaveVersions, versionFields, noVersions, rebaseOn, withNextVersion } from './saveVersions'
import { type StoredSaves, type StoredDraft, DraftStore } from './draftStore'
import { isRecord, type LocalDraft, withoutLostFiles } from './localDrafts'

/** State of an entry on the server when the form loads it. */
export interface EntryState {
  /** Id of the save that wrote it, if known. */
  version?: string
  /** Public, or in review. */
  isOut?: boolean
  /** Can't be edited in its present state. */
  isLocked?: boolean
}

interface FormPage {
  /** Fills the form with the entry from the server. */
  loadRecord(id: number): Promise<EntryState>
}

const DEBOUNCE_MS = 1000
/** The entry, or something that the form refers to, was deleted. */
const NOT_FOUND = 404

/**
 * Autosaved drafts with optimistic concurrency control: stores the form on the device until the server has saved it,
 * and never overwrites a newer change without asking. The page calls `openForm` when it loads, lists its fields in
 * `localDraftFields`, and sends them within `sendDraft`. `key` identifies the kind of form.
 */
export const localDraftMixin = (key: string) =>
  defineComponent({
    data() {
      return {
        /** Id of the entry on the server; 0 for a new one. */
        draftId: 0,
        /** `draftId` when the form was opened; 0 once the form has become a new entry. */
        openedId: 0,
        draftStore: markRaw(new DraftStore(key)),
        /** Id of the draft on the device. */
        localDraftId: randomId(),
        /** Begun as a new entry that isn't published yet: its draft is restored in empty forms. */
        isNew: true,
        saves: noVersions() as SaveVersions,
        /** The last save of a restored draft has reached the server, or may have. */
        mayHaveArrived: false,
        isSending: false,
        loading: false,
        loadFailed: false,
        /** The form before any input, as JSON. */
        emptyForm: '',
        /** The form as it was loaded or last saved, as JSON. */
        savedForm: '',
        /** False while the entry is loading or locked: then an unchanged form must not delete its draft. */
        mayDeleteDraft: false,
        /** A form of an earlier visit is still being sent. */
        isEarlierSending: false,
        /** Requests continue after the page is closed. */
        isPageClosed: false,
        draftTimer: undefined as ReturnType<typeof setTimeout> | undefined,
      }
    },

    created() {
      // Autosave: the system may end the app without any event.
      this.$watch(this.currentForm, () => {
        clearTimeout(this.draftTimer)
        this.draftTimer = setTimeout(this.saveLocalDraft, DEBOUNCE_MS)
      })
    },

    onHide() {
      this.saveLocalDraft()
    },

    onUnload() {
      this.saveLocalDraft()
      this.isPageClosed = true
      if (this.draftStore.isSending(this.localDraftId)) dialogs.toast('正在后台提交')
    },

    beforeUnmount() {
      clearTimeout(this.draftTimer)
      if (this.draftStore.isSending(this.localDraftId)) return
      void this.draftStore.lock('')
      this.removeSentFiles()
    },

    methods: {
      /**
       * Loads the entry, or opens a new form without `id`, and restores the draft. `skip` names fields that the page
       * fills from its URL: only a draft written at the same URL, as before a login or a restart, overwrites them.
       */
      async openForm(id: string | undefined, skip: string[] = []): Promise<void> {
        this.savedForm = this.emptyForm = this.currentForm()
        this.openedId = this.draftId = parseInt(id ?? '') || 0
        if (this.openedId) return this.loadStored()

        const isFilled = await this.restoreFirstDraft(skip, this.draftStore.newFormIds())
        if (!isFilled) void this.restoreOrphanedDraft(skip)
        void this.restoreFailedDraft(skip)
      },

      /** Loads the entry, then restores the draft of its changes. The page hides the form while `loading` is set. */
      async loadStored(): Promise<void> {
        this.loading = true
        this.loadFailed = false
        this.mayDeleteDraft = false
        try {
          await this.awaitSending(this.draftStore.sendingIds(this.draftId))
          const previousForm = this.currentForm()
          const [previousVersion] = this.saves.names
          const record = await (this as unknown as FormPage).loadRecord(this.draftId)
          this.saves = rebaseOn(noVersions(), record.version, record.isOut)
          this.isNew = false
          this.savedForm = this.currentForm()
          // Taking an entry offline changes its version, but not its content.
          const equalVersion = this.savedForm === previousForm ? previousVersion : undefined
          if (!this.isPageClosed) await this.restoreChanges(record, equalVersion)
        } catch (error) {
          logger.error(`[${key}] 加载失败:`, error)
          this.loadFailed = true
        } finally {
          this.loading = false
        }
      },

      /**
       * Sends the form, to publish it or only to save it on the server; `send` passes the version fields on. Meanwhile,
       * other forms don't restore its local draft. If the entry has changed elsewhere, the user decides whether and how
       * to send the form again.
       */
      async sendDraft<Result>(
        isPublished: boolean,
        send: (save: SaveVersionFields) => Promise<Result>,
      ): Promise<Result> {
        this.assignVersion(isPublished)
        this.isSending = true
        this.saveLocalDraft() // with the new version id: the app may end before the reply
        const id = this.localDraftId
        const request = send(versionFields(this.saves))
        this.draftStore.markSending(id, request)
        try {
          return await request
        } catch (error) {
          if ((error as Partial<ApiError>).code === NOT_FOUND) this.forgetUploadedFiles()
          this.saveLocalDraft()
          if (!(await this.resolveConflict(error))) throw error
        } finally {
          this.isSending = false
          this.draftStore.endSending(id)
          if (this.isPageClosed) void this.draftStore.lock('')
        }
        return this.sendDraft(isPublished, send)
      },

      /**
       * Assigns the id of the next save. If the restored draft may already be published, changed content becomes a
       * new entry.
       */
      assignVersion(isPublished: boolean): void {
        const hash = this.formHash(this.currentFields())
        const { last } = this.saves
        if (this.mayHaveArrived && last?.isPublished && last.words !== hash) this.detachFromEntry()
        this.mayHaveArrived = false
        this.saves = withNextVersion(this.saves, hash, isPublished)
      },

      /** Asks the user what to do if `error` is a version conflict. Resolves with whether to send the form again. */
      async resolveConflict(error: unknown): Promise<boolean> {
        const { code, field, data } = (error as Partial<ApiError>).data ?? {}
        if (field !== 'version' || this.isPageClosed) return false

        this.draftId ||= data?.id ?? 0 // unknown if the first reply was lost
        dialogs.toast('') // the question replaces the error message
        const choice = await (code === NOT_FOUND ? askToSaveAsNew() : askToOverwrite())
        if (!choice) return false
        if (choice === 'overwrite') this.saves = rebaseOn(this.saves, data.version, data.isOut)
        else this.detachFromEntry()
        return true
      },

      /** The entry's files may have been deleted with it: the next try uploads them again. */
      forgetUploadedFiles(): void {
        forgetUploads()
      },

      /** Turns the content of the form into a new entry. */
      detachFromEntry(): void {
        this.draftStore.remove(this.localDraftId)
        this.resetIds()
        this.savedForm = this.emptyForm
        this.saveLocalDraft()
      },

      resetIds(): void {
        this.openedId = this.draftId = 0
        this.localDraftId = randomId()
        this.isNew = true
        this.saves = noVersions()
      },

      /** Call it after a successful save. With `id` 0, the next save creates a new entry. */
      formSaved(id: number): void {
        this.draftStore.endSending(this.localDraftId)
        this.draftStore.remove(this.localDraftId)
        if (this.isPageClosed) {
          dialogs.toast('提交成功')
          this.removeSentFiles()
        }
        const { last, knows } = this.saves
        if (!id) this.resetIds()
        else {
          this.draftId = id
          this.saves = rebaseOn(noVersions(), last?.name, knows || last?.isPublished)
          this.isNew &&= !last?.isPublished
        }
        this.savedForm = this.currentForm()
      },

      /**
       * Removes the form's photos and videos from the device, unless a draft still uses them. The server has its own
       * copies, and the originals may have ten times their size.
       */
      removeSentFiles(): void {
        const form = this.currentForm()
        for (const path of files.leftovers(Date.now(), textOfDrafts()))
          if (form.includes(path)) files.remove(path).catch(() => {}) // a later start removes it
      },

      /** Call it when the page has emptied its fields for a new entry. */
      beginNewForm(): void {
        this.draftStore.remove(this.localDraftId)
        this.resetIds()
        this.savedForm = this.emptyForm = this.currentForm()
      },

      /** Names of the page's data fields to save. */
      localDraftFields(): string[] {
        return []
      },

      /** The `localDraftFields` that only affect the view and aren't sent. */
      localViewFields(): string[] {
        return []
      },

      /** Identifies the content to send: an unchanged form repeats its version id. */
      formHash(fields: LocalDraft): string {
        const sent = Object.entries(fields).filter(([name]) => !this.localViewFields().includes(name))
        const text = JSON.stringify(sent)
        return `${textHash(text)}_${text.length}`
      },

      /** Saves the draft, or deletes it if the form is empty or unchanged since it was loaded or saved. */
      saveLocalDraft(): void {
        if (this.draftStore.hasOwnerLoggedOut) return

        const { saves, isNew, draftId: entryId } = this
        const draft = this.currentFields()
        // While sending, only the keys of uploaded files are added: the content counts as unchanged.
        if (this.isSending && saves.last) saves.last.words = this.formHash(draft)
        // A save without a reply may have changed the entry: then even the old content is a change.
        const isAsSaved = this.currentForm() === this.savedForm && !saves.last
        if (isAsSaved || this.isEmptied()) return this.clearLocalDraft()
        this.storeDraft(this.localDraftId, {
          fields: draft,
          begunAt: this.$page?.fullPath,
          isNew,
          entryId,
          saves,
        })
      },

      storeDraft(id: string, { fields, ...metadata }: StoredDraft): void {
        this.draftStore.save(id, fields, metadata)
      },

      clearLocalDraft(): void {
        if (!this.mayDeleteDraft || !this.draftStore.has(this.localDraftId)) return

        this.draftStore.remove(this.localDraftId)
        if (this.isEmptied() && !this.isSending) this.resetIds()
      },

      /** Whether a new form is empty: what the user types next is another entry. */
      isEmptied(): boolean {
        return this.isNew && this.currentForm() === this.emptyForm
      },

      /**
       * Restores the first of these drafts that isn't open in another tab and hasn't reached the server
       * unchanged. Resolves with whether there was one.
       */
      async restoreFirstDraft(skip: string[], ids: string[]): Promise<boolean> {
        this.mayDeleteDraft = true
        this.loading = ids.length > 0
        const storedSaves = await this.draftStore.findStoredSaves(ids)
        let isFilled = false
        for (const id of ids)
          isFilled ||= (await this.draftStore.tryLock(id)) && this.restoreDraft(id, skip, storedSaves)
        this.loading = false
        const lockedId = ids.find((id) => this.draftStore.has(id))
        if (lockedId && !isFilled) void this.restoreWhenUnlocked(lockedId, skip)
        return isFilled
      },

      /** Restores a draft when another tab has closed it, if this form is still untouched. */
      async restoreWhenUnlocked(id: string, skip: string[]): Promise<void> {
        const hasLock = await this.draftStore.lock(id)
        if (hasLock && this.isUntouched(skip)) await this.restoreFirstDraft(skip, [id])
      },

      /** A deleted entry can't be opened any more, so its draft is restored in an empty form. */
      async restoreOrphanedDraft(skip: string[]): Promise<void> {
        const ids = this.draftStore.unsentIds()
        const storedSaves = await this.draftStore.findStoredSaves(ids)
        const isOrphaned = (id: string): boolean =>
          this.draftStore.read(id).saves.names.some((name) => storedSaves?.[name] === false)
        for (const id of ids.filter(isOrphaned))
          if (this.isUntouched(skip) && (await this.draftStore.tryLock(id)))
            this.restoreDraft(id, skip, storedSaves)
      },

      restoreDraft(id: string, skip: string[], storedSaves: StoredSaves): boolean {
        const draft = this.readLocalDraft(id)
        const { last } = draft.saves
        const hasArrived = Boolean(last && storedSaves && last.name in storedSaves)
        if (hasArrived) dialogs.toast(last!.isPublished ? '上次提交的内容已发出' : '上次的内容已存为草稿')
        if (hasArrived && this.isUnchangedSinceSent(draft)) {
          this.draftStore.remove(id)
          return false
        }
        this.mayHaveArrived = hasArrived || !storedSaves
        this.fillFromDraft(id, draft, skip)
        return true
      },

      /**
       * Reads a draft. Fields that an app update has added since take the values of the open form, which doesn't count
       * as a change by the user.
       */
      readLocalDraft(id: string): StoredDraft {
        const draft = this.draftStore.read(id)
        const [empty, current] = [this.emptyForm, this.currentForm()].map((text) => JSON.parse(text))
        const fields = withDeepDefaults(draft.fields, empty, current) as LocalDraft
        const { last } = draft.saves
        if (last && this.isUnchangedSinceSent(draft)) last.words = this.formHash(fields)
        return { ...draft, fields }
      },

      isUnchangedSinceSent({ saves, fields }: StoredDraft): boolean {
        return saves.last?.words === this.formHash(fields)
      },

      /**
       * Restores the draft of the loaded entry, unless the entry is locked: then the draft waits. If the entry has
       * changed elsewhere, the user chooses which version to keep. Drafts that have reached the server unchanged are
       * deleted. `equalVersion` is an earlier version with the same content.
       */
      async restoreChanges(
        { version = '', isOut, isLocked = false }: EntryState,
        equalVersion = version,
      ): Promise<void> {
        for (const id of this.draftStore.idsOfEntry(this.draftId, version)) {
          if (!(await this.draftStore.tryLock(id))) continue

          const draft = this.readLocalDraft(id)
          if (draft.saves.last?.name === version && this.isUnchangedSinceSent(draft)) {
            this.draftStore.remove(id)
            continue
          }
          if (isLocked) {
            // The user sees the published entry now: saving this draft later must not take it offline.
            this.storeDraft(id, { ...draft, entryId: this.draftId, saves: { ...draft.saves, knows: true } })
            continue
          }

          const { names } = draft.saves
          this.loading = false // shows the entry behind the question
          const isBasedOnCurrent =
            !version || !names.length || names.includes(version) || names.includes(equalVersion)
          const isSame = this.formHash(draft.fields) === this.formHash(this.currentFields())
          const choice = isBasedOnCurrent || isSame ? 'overwrite' : await askToOverwrite()
          // If the user doesn't choose, the next save asks again.
          const saves = choice ? rebaseOn(draft.saves, version, isOut) : draft.saves
          this.fillFromDraft(id, { ...draft, entryId: this.draftId, saves })
          if (choice === 'saveAsNew') this.detachFromEntry()
          break
        }
        if (isLocked) void this.draftStore.lock('')
        this.mayDeleteDraft = !isLocked
      },

      /** Fills the form from a draft; `skip` as in `openForm`. */
      fillFromDraft(
        id: string,
        { begunAt, fields, isNew, entryId, saves }: StoredDraft,
        skip: string[] = [],
      ): void {
        Object.assign(this, { localDraftId: id, isNew, draftId: entryId, saves })
        const skipped = begunAt && begunAt === this.$page?.fullPath ? [] : skip
        const page = this as unknown as LocalDraft
        const restored = withoutLostFiles(fields)
        if (JSON.stringify(restored) !== JSON.stringify(fields))
          dialogs.toast('有图片已被系统清理，请重新添加')
        for (const [name, value] of Object.entries(restored))
          if (!skipped.includes(name))
            page[name] = isRecord(value) && isRecord(page[name]) ? { ...page[name], ...value } : value
        if (skipped.length) this.detachFromEntry() // the page's own values make it a new entry
      },

      /** Restores an earlier form whose sending fails while this one is open and untouched. */
      async restoreFailedDraft(skip: string[]): Promise<void> {
        const sending = this.draftStore.sendingIds()
        await this.awaitSending(sending)
        const failed = sending.filter((id) => this.draftStore.has(id))
        if (failed.length && this.isUntouched(skip)) await this.restoreFirstDraft(skip, failed)
      },

      async awaitSending(ids: string[]): Promise<void> {
        this.isEarlierSending = ids.length > 0
        await this.draftStore.waitWhileSending(ids)
        this.isEarlierSending = false
      },

      isUntouched(skip: string[]): boolean {
        const enteredFields = (form: string): string =>
          JSON.stringify(Object.entries(JSON.parse(form)).filter(([name]) => !skip.includes(name)))
        return enteredFields(this.currentForm()) === enteredFields(this.savedForm)
      },

      currentFields(): LocalDraft {
        const page = this as unknown as LocalDraft
        return Object.fromEntries(this.localDraftFields().map((name) => [name, page[name]]))
      },

      currentForm(): string {
        return JSON.stringify(this.currentFields())
      },
    },
  })
