import { defineComponent, markRaw } from 'vue'
import type { SaveVersionFields } from '@/api/publishing'
import * as dialogs from '@/platform/dialogs'
import { textHash } from '@/platform/textHash'
import { logger } from '@/utils/logger'
import { randomId } from '@/utils/randomId'
import { forgetUploads } from '@/utils/media/uploadPictures'
import type { ApiError } from '@/utils/request'
import { askToSaveAsNew, askToOverwrite } from './conflictDialogs'
import { withDeepDefaults } from './deepDefaults'
import { type SaveVersions, versionFields, noVersions, rebaseOn, withNextVersion } from './saveVersions'
import { type StoredSaves, type StoredDraft, DraftStore } from './draftStore'
import { isRecord, type LocalDraft, withoutLostFiles } from './localDrafts'

/** What a form learns of the record that it shows. */
export interface StoredRecord {
  /** The name of the save that wrote it. A server may not tell. */
  version?: string
  /** Public, or in review. */
  isOut?: boolean
  /** As it stands it can only be looked at. */
  isLocked?: boolean
}

/** What the form brings along. */
interface FormPage {
  /** Fills the form with what the server has. */
  loadRecord(id: number): Promise<StoredRecord>
}

const DEBOUNCE_MS = 1000
/** The server's answer when something that a form names is not there any more. */
const NOT_FOUND = 404

/**
 * A form for something new, or for what the server has. The page calls `openForm` when it loads, and names its own
 * fields in `localDraftFields`: what stands in them outlives the app until it is saved. `key` names the unfinished
 * form on the device.
 */
export const localDraftMixin = (key: string) =>
  defineComponent({
    data() {
      return {
        /** What the form writes on the server; 0: nothing yet. */
        draftId: 0,
        /** What it was opened with. */
        openedId: 0,
        draftStore: markRaw(new DraftStore(key)),
        /** What was typed here is kept under this id. */
        localDraftId: randomId(),
        /** It was begun as new, and is not out yet: whoever begins a new one finds it again. */
        isNew: true,
        saves: noVersions() as SaveVersions,
        /** It was closed, and what it has sent before may be out, for all that its user knows. */
        mayHaveArrived: false,
        isSending: false,
        loading: false,
        loadFailed: false,
        /** The form before anybody wrote. */
        emptyForm: '',
        /** The form as it was opened or last saved. */
        savedForm: '',
        /** What an earlier visit has left was offered, if there was anything. */
        isRestored: false,
        /** What an earlier visit has sent is still on its way. */
        isEarlierSending: false,
        /** The page is gone; what it sends goes on. */
        isPageClosed: false,
        draftTimer: undefined as ReturnType<typeof setTimeout> | undefined,
      }
    },

    created() {
      // A phone may end the app without a word.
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
      if (!this.draftStore.isSending(this.localDraftId)) void this.draftStore.lock('')
    },

    methods: {
      /**
       * `skip` names fields that the page fills from its address. They are there already when the same address opens
       * again, as after a login or a restart: what has become of them since is in the draft.
       */
      async openForm(id: string | undefined, skip: string[] = []): Promise<void> {
        this.savedForm = this.emptyForm = this.currentForm()
        this.openedId = this.draftId = parseInt(id ?? '') || 0
        if (this.openedId) return this.loadStored()

        const isFilled = await this.offerDraft(skip, this.draftStore.newFormIds())
        if (!isFilled) void this.offerOrphanedDrafts(skip)
        void this.offerFailedDrafts(skip)
      },

      /** Until the record is in the form, nothing can be written over it. */
      async loadStored(): Promise<void> {
        this.loading = true
        this.loadFailed = false
        this.isRestored = false
        try {
          await this.awaitSending(this.draftStore.sendingIds(this.draftId))
          const previousForm = this.currentForm()
          const [previousVersion] = this.saves.names
          const record = await (this as unknown as FormPage).loadRecord(this.draftId)
          this.saves = rebaseOn(noVersions(), record.version, record.isOut)
          this.isNew = false
          this.savedForm = this.currentForm()
          const equalVersion = this.savedForm === previousForm ? previousVersion : undefined // as when its user takes it offline
          if (!this.isPageClosed) await this.restoreChanges(record, equalVersion)
        } catch (error) {
          logger.error(`[${key}] 加载失败:`, error)
          this.loadFailed = true
        } finally {
          this.loading = false
        }
      },

      /**
       * Runs what sends the form, to be published or only kept; `send` passes the names of this save on. What is on its
       * way is no draft any more; if that fails, it is one again. Where something else stands by now, the user chooses.
       */
      async sendDraft<Result>(
        isPublished: boolean,
        send: (save: SaveVersionFields) => Promise<Result>,
      ): Promise<Result> {
        this.assignVersion(isPublished)
        this.isSending = true
        this.saveLocalDraft() // with its names: the app may end before the reply
        const id = this.localDraftId
        const request = send(versionFields(this.saves))
        this.draftStore.markSending(id, request)
        try {
          return await request
        } catch (error) {
          if ((error as Partial<ApiError>).code === NOT_FOUND) this.forgetSent()
          this.saveLocalDraft()
          if (!(await this.resolveConflict(error))) throw error
        } finally {
          this.isSending = false
          this.draftStore.markSent(id)
          if (this.isPageClosed) void this.draftStore.lock('')
        }
        return this.sendDraft(isPublished, send)
      },

      /** What was to be published before the form was closed may be out: other words are another entry. */
      assignVersion(isPublished: boolean): void {
        const hash = this.formHash(this.currentFields())
        const { last } = this.saves
        if (this.mayHaveArrived && last?.isPublished && last.words !== hash) this.detachFromEntry()
        this.mayHaveArrived = false
        this.saves = withNextVersion(this.saves, hash, isPublished)
      },

      /** Asks where the server has something else by now. False: the form stays as it is, unsent. */
      async resolveConflict(error: unknown): Promise<boolean> {
        const { code, field, data } = (error as Partial<ApiError>).data ?? {}
        if (field !== 'version' || this.isPageClosed) return false

        this.draftId ||= data?.id ?? 0 // the reply that named the entry may have been lost
        dialogs.toast('') // the question says more
        const choice = await (code === NOT_FOUND ? askToSaveAsNew() : askToOverwrite())
        if (!choice) return false
        if (choice === 'overwrite') this.saves = rebaseOn(this.saves, data.version, data.isOut)
        else this.detachFromEntry()
        return true
      },

      /** Files that went with a post which was deleted go up again. */
      forgetSent(): void {
        forgetUploads()
      },

      /** What stands in the form becomes another entry. */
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

      /** The server has the form as it stands. Until it is out, what was begun as new is offered as such. */
      formSaved(id: number): void {
        if (this.isPageClosed) dialogs.toast('提交成功')
        this.draftStore.markSent(this.localDraftId)
        this.draftStore.remove(this.localDraftId)
        const { last, knows } = this.saves
        if (!id) this.resetIds()
        else {
          this.draftId = id
          this.saves = rebaseOn(noVersions(), last?.name, knows || last?.isPublished)
          this.isNew &&= !last?.isPublished
        }
        this.savedForm = this.currentForm()
      },

      /** The page, with its fields empty again, takes something new. */
      beginNewForm(): void {
        this.draftStore.remove(this.localDraftId)
        this.resetIds()
        this.savedForm = this.emptyForm = this.currentForm()
      },

      /** The names of the page's own fields to keep. */
      localDraftFields(): string[] {
        return []
      },

      /** Those of them that change how the page looks, not what it sends. */
      localViewFields(): string[] {
        return []
      },

      /** A short name for what would be sent. */
      formHash(fields: LocalDraft): string {
        const sent = Object.entries(fields).filter(([name]) => !this.localViewFields().includes(name))
        const text = JSON.stringify(sent)
        return `${textHash(text)}_${text.length}`
      },

      /** A form as it was opened or last saved leaves none, and only takes away what it has offered. */
      saveLocalDraft(): void {
        if (this.draftStore.hasOwnerLoggedOut) return

        const { saves, isNew, draftId: entryId } = this
        const draft = this.currentFields()
        // Nobody writes while it is on its way: what changes are the names that its pictures get.
        if (this.isSending && saves.last) saves.last.words = this.formHash(draft)
        // What was sent without a reply may stand there in place of what was saved.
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

      storeDraft(id: string, { fields, ...marks }: StoredDraft): void {
        try {
          this.draftStore.save(id, fields, marks)
        } catch (error) {
          logger.warn(`[${key}] 本地草稿保存失败`, error)
        }
      },

      clearLocalDraft(): void {
        if (!this.isRestored || !this.draftStore.has(this.localDraftId)) return

        this.draftStore.remove(this.localDraftId)
        if (this.isEmptied() && !this.isSending) this.resetIds()
      },

      /** Everything was taken out again: what is written from now on is another form. */
      isEmptied(): boolean {
        return this.isNew && this.currentForm() === this.emptyForm
      },

      /**
       * Fills a new form with the first of these that is not open in another window, and not the very words that have
       * arrived. Resolves with whether there was one.
       */
      async offerDraft(skip: string[], ids: string[]): Promise<boolean> {
        this.isRestored = true
        this.loading = ids.length > 0
        const storedSaves = await this.draftStore.findStoredSaves(ids)
        let isFilled = false
        for (const id of ids)
          isFilled ||= (await this.draftStore.tryLock(id)) && this.restoreDraft(id, skip, storedSaves)
        this.loading = false
        const lockedId = ids.find((id) => this.draftStore.has(id))
        if (lockedId && !isFilled) void this.offerWhenUnlocked(lockedId, skip)
        return isFilled
      },

      /** A draft that is open in another window is offered when that closes, if there is room. */
      async offerWhenUnlocked(id: string, skip: string[]): Promise<void> {
        const hasLock = await this.draftStore.lock(id)
        if (hasLock && this.isUntouched(skip)) await this.offerDraft(skip, [id])
      },

      /** What was written over an entry that is gone can be found here alone. */
      async offerOrphanedDrafts(skip: string[]): Promise<void> {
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
       * Reads a kept form. If an update of the app has added fields since, they get the values that the open form has, and
       * the form still counts as what was sent last.
       */
      readLocalDraft(id: string): StoredDraft {
        const draft = this.draftStore.read(id)
        const [empty, current] = [this.emptyForm, this.currentForm()].map((text) => JSON.parse(text))
        const fields = withDeepDefaults(draft.fields, empty, current) as LocalDraft
        const { last } = draft.saves
        if (last && this.isUnchangedSinceSent(draft)) last.words = this.formHash(fields)
        return { ...draft, fields }
      },

      /** Nothing was written since. */
      isUnchangedSinceSent({ saves, fields }: StoredDraft): boolean {
        return saves.last?.words === this.formHash(fields)
      },

      /**
       * Offers the words that were left here over this record; if something else stands there by now, the user chooses. Words
       * that have arrived are dropped, also where the record is locked and the others have to wait. `movedFrom` is the version
       * that the form has shown until now, if the record still says the same.
       */
      async restoreChanges(
        { version = '', isOut, isLocked = false }: StoredRecord,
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
            // The user sees that it is public: a draft of these words must not take it back.
            this.storeDraft(id, { ...draft, entryId: this.draftId, saves: { ...draft.saves, knows: true } })
            continue
          }

          const { names } = draft.saves
          this.loading = false // whoever is asked sees what is there
          const isBasedOnCurrent =
            !version || !names.length || names.includes(version) || names.includes(equalVersion)
          const isSame = this.formHash(draft.fields) === this.formHash(this.currentFields())
          const choice = isBasedOnCurrent || isSame ? 'overwrite' : await askToOverwrite()
          const saves = choice ? rebaseOn(draft.saves, version, isOut) : draft.saves // who hasn't chosen is asked again
          this.fillFromDraft(id, { ...draft, entryId: this.draftId, saves })
          if (choice === 'saveAsNew') this.detachFromEntry()
          break
        }
        if (isLocked) void this.draftStore.lock('')
        this.isRestored = !isLocked
      },

      /** `skip` names the fields that the page fills otherwise. */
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
        if (skipped.length) this.detachFromEntry() // with other pictures it is another
      },

      /** What an earlier form sends may fail while this one is open: then it is offered here, if there is room. */
      async offerFailedDrafts(skip: string[]): Promise<void> {
        const sending = this.draftStore.sendingIds()
        await this.awaitSending(sending)
        const failed = sending.filter((id) => this.draftStore.has(id))
        if (failed.length && this.isUntouched(skip)) await this.offerDraft(skip, failed)
      },

      async awaitSending(ids: string[]): Promise<void> {
        this.isEarlierSending = ids.length > 0
        await this.draftStore.waitUntilSent(ids)
        this.isEarlierSending = false
      },

      /** `skip` names the fields that the page has filled itself. */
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
