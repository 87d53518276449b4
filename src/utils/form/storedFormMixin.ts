import { defineComponent, markRaw } from 'vue'
import type { SaveNames } from '@/api/publishing'
import * as dialogs from '@/platform/dialogs'
import { textHash } from '@/platform/textHash'
import { logger } from '@/utils/logger'
import { randomId } from '@/utils/randomId'
import { forgetUploads } from '@/utils/media/uploadPictures'
import type { ApiError } from '@/utils/request'
import { askToSaveAsNew, askWhichStays } from './askAboutOther'
import { fillMissing } from './fillMissing'
import { type FormSaves, namesToSend, noSaves, onTopOf, withNext } from './formSaves'
import { type Arrived, type KeptForm, KeptForms } from './keptForms'
import { isRecord, type LocalDraft, stillThere } from './localDrafts'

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
interface StoredForm {
  /** Fills the form with what the server has. */
  loadRecord(id: number): Promise<StoredRecord>
}

const KEEP_MS = 1000
/** The server's answer when something that a form names is not there any more. */
const GONE = 404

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
        keptForms: markRaw(new KeptForms(key)),
        /** What was typed here is kept under this id. */
        keptAs: randomId(),
        /** It was begun as new, and is not out yet: whoever begins a new one finds it again. */
        isNew: true,
        saves: noSaves() as FormSaves,
        /** It was closed, and what it has sent before may be out, for all that its user knows. */
        isReopened: false,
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
        isLeft: false,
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
      this.isLeft = true
      if (this.keptForms.isSending(this.keptAs)) dialogs.toast('正在后台提交')
    },

    beforeUnmount() {
      clearTimeout(this.draftTimer)
      if (!this.keptForms.isSending(this.keptAs)) void this.keptForms.hold('')
    },

    methods: {
      /**
       * `skip` names fields that the page fills from its address. They are there already when the same address opens
       * again, as after a login or a restart: what has become of them since is in the draft.
       */
      async openForm(id: string | undefined, skip: string[] = []): Promise<void> {
        this.savedForm = this.emptyForm = this.formNow()
        this.openedId = this.draftId = parseInt(id ?? '') || 0
        if (this.openedId) return this.loadStored()

        const isTaken = await this.offerDraft(skip, this.keptForms.begunAsNew())
        if (!isTaken) void this.offerLost(skip)
        void this.takeBackFailed(skip)
      },

      /** Until the record is in the form, nothing can be written over it. */
      async loadStored(): Promise<void> {
        this.loading = true
        this.loadFailed = false
        this.isRestored = false
        try {
          await this.awaitEarlier(this.keptForms.sending(this.draftId))
          const shown = this.formNow()
          const [shownVersion] = this.saves.names
          const record = await (this as unknown as StoredForm).loadRecord(this.draftId)
          this.saves = onTopOf(noSaves(), record.version, record.isOut)
          this.isNew = false
          this.savedForm = this.formNow()
          const movedFrom = this.savedForm === shown ? shownVersion : undefined // as when its user takes it offline
          if (!this.isLeft) await this.offerChanges(record, movedFrom)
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
        send: (save: SaveNames) => Promise<Result>,
      ): Promise<Result> {
        this.nameSave(isPublished)
        this.isSending = true
        this.saveLocalDraft() // with its names: the app may end before the reply
        const id = this.keptAs
        const sending = send(namesToSend(this.saves))
        this.keptForms.noteSending(id, sending)
        try {
          return await sending
        } catch (error) {
          if ((error as Partial<ApiError>).code === GONE) this.forgetSent()
          this.saveLocalDraft()
          if (!(await this.mayGoOn(error))) throw error
        } finally {
          this.isSending = false
          this.keptForms.noteSent(id)
          if (this.isLeft) void this.keptForms.hold('')
        }
        return this.sendDraft(isPublished, send)
      },

      /** What was to be published before the form was closed may be out: other words are another entry. */
      nameSave(isPublished: boolean): void {
        const words = this.formName(this.draftNow())
        const { last } = this.saves
        if (this.isReopened && last?.isPublished && last.words !== words) this.partFromEntry()
        this.isReopened = false
        this.saves = withNext(this.saves, words, isPublished)
      },

      /** Asks where the server has something else by now. False: the form stays as it is, unsent. */
      async mayGoOn(error: unknown): Promise<boolean> {
        const { code, field, data } = (error as Partial<ApiError>).data ?? {}
        if (field !== 'version' || this.isLeft) return false

        this.draftId ||= data?.id ?? 0 // the reply that named the entry may have been lost
        dialogs.toast('') // the question says more
        const choice = await (code === GONE ? askToSaveAsNew() : askWhichStays())
        if (!choice) return false
        if (choice === 'over it') this.saves = onTopOf(this.saves, data.version, data.isOut)
        else this.partFromEntry()
        return true
      },

      /** Files that went with a post which was deleted go up again. */
      forgetSent(): void {
        forgetUploads()
      },

      /** What stands in the form becomes another entry. */
      partFromEntry(): void {
        this.keptForms.drop(this.keptAs)
        this.beginAnew()
        this.savedForm = this.emptyForm
        this.saveLocalDraft()
      },

      beginAnew(): void {
        this.openedId = this.draftId = 0
        this.keptAs = randomId()
        this.isNew = true
        this.saves = noSaves()
      },

      /** The server has the form as it stands. Until it is out, what was begun as new is offered as such. */
      formSaved(id: number): void {
        if (this.isLeft) dialogs.toast('提交成功')
        this.keptForms.noteSent(this.keptAs)
        this.keptForms.drop(this.keptAs)
        const { last, knows } = this.saves
        if (!id) this.beginAnew()
        else {
          this.draftId = id
          this.saves = onTopOf(noSaves(), last?.name, knows || last?.isPublished)
          this.isNew &&= !last?.isPublished
        }
        this.savedForm = this.formNow()
      },

      /** The page, with its fields empty again, takes something new. */
      beginNewForm(): void {
        this.keptForms.drop(this.keptAs)
        this.beginAnew()
        this.savedForm = this.emptyForm = this.formNow()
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
      formName(fields: LocalDraft): string {
        const sent = Object.entries(fields).filter(([name]) => !this.localViewFields().includes(name))
        const text = JSON.stringify(sent)
        return `${textHash(text)}_${text.length}`
      },

      /** A form as it was opened or last saved leaves none, and only takes away what it has offered. */
      saveLocalDraft(): void {
        if (this.keptForms.isClosed) return

        const { saves, isNew, draftId: entryId } = this
        const draft = this.draftNow()
        // Nobody writes while it is on its way: what changes are the names that its pictures get.
        if (this.isSending && saves.last) saves.last.words = this.formName(draft)
        // What was sent without a reply may stand there in place of what was saved.
        const isAsSaved = this.formNow() === this.savedForm && !saves.last
        if (isAsSaved || this.isEmptied()) return this.dropLocalDraft()
        this.keepForm(this.keptAs, { fields: draft, begunAt: this.$page?.fullPath, isNew, entryId, saves })
      },

      keepForm(id: string, { fields, ...marks }: KeptForm): void {
        try {
          this.keptForms.keep(id, fields, marks)
        } catch (error) {
          logger.warn(`[${key}] 本地草稿保存失败`, error)
        }
      },

      dropLocalDraft(): void {
        if (!this.isRestored || !this.keptForms.has(this.keptAs)) return

        this.keptForms.drop(this.keptAs)
        if (this.isEmptied() && !this.isSending) this.beginAnew()
      },

      /** Everything was taken out again: what is written from now on is another form. */
      isEmptied(): boolean {
        return this.isNew && this.formNow() === this.emptyForm
      },

      /**
       * Fills a new form with the first of these that is not open in another window, and not the very words that have
       * arrived. Resolves with whether there was one.
       */
      async offerDraft(skip: string[], ids: string[]): Promise<boolean> {
        this.isRestored = true
        this.loading = ids.length > 0
        const arrived = await this.keptForms.askWhatArrived(ids)
        let isTaken = false
        for (const id of ids) isTaken ||= (await this.keptForms.take(id)) && this.takeDraft(id, skip, arrived)
        this.loading = false
        const open = ids.find((id) => this.keptForms.has(id))
        if (open && !isTaken) void this.awaitClosed(open, skip)
        return isTaken
      },

      /** A draft that is open in another window is offered when that closes, if there is room. */
      async awaitClosed(id: string, skip: string[]): Promise<void> {
        const isOurs = await this.keptForms.hold(id)
        if (isOurs && this.isUntouched(skip)) await this.offerDraft(skip, [id])
      },

      /** What was written over an entry that is gone can be found here alone. */
      async offerLost(skip: string[]): Promise<void> {
        const ids = this.keptForms.waiting()
        const arrived = await this.keptForms.askWhatArrived(ids)
        const isLost = (id: string): boolean =>
          this.keptForms.read(id).saves.names.some((name) => arrived?.[name] === false)
        for (const id of ids.filter(isLost))
          if (this.isUntouched(skip) && (await this.keptForms.take(id))) this.takeDraft(id, skip, arrived)
      },

      takeDraft(id: string, skip: string[], arrived: Arrived): boolean {
        const kept = this.readKept(id)
        const { last } = kept.saves
        const hasArrived = Boolean(last && arrived && last.name in arrived)
        if (hasArrived) dialogs.toast(last!.isPublished ? '上次提交的内容已发出' : '上次的内容已存为草稿')
        if (hasArrived && this.areAsSent(kept)) {
          this.keptForms.drop(id)
          return false
        }
        this.isReopened = hasArrived || !arrived
        this.showDraft(id, kept, skip)
        return true
      },

      /**
       * Reads a kept form. If an update of the app has added fields since, they get the values that the open form has, and
       * the form still counts as what was sent last.
       */
      readKept(id: string): KeptForm {
        const kept = this.keptForms.read(id)
        const [empty, current] = [this.emptyForm, this.formNow()].map((text) => JSON.parse(text))
        const fields = fillMissing(kept.fields, empty, current) as LocalDraft
        const { last } = kept.saves
        if (last && this.areAsSent(kept)) last.words = this.formName(fields)
        return { ...kept, fields }
      },

      /** Nothing was written since. */
      areAsSent({ saves, fields }: KeptForm): boolean {
        return saves.last?.words === this.formName(fields)
      },

      /**
       * Offers the words that were left here over this record; if something else stands there by now, the user chooses. Words
       * that have arrived are dropped, also where the record is locked and the others have to wait. `movedFrom` is the version
       * that the form has shown until now, if the record still says the same.
       */
      async offerChanges(
        { version: name = '', isOut, isLocked = false }: StoredRecord,
        movedFrom = name,
      ): Promise<void> {
        for (const id of this.keptForms.over(this.draftId, name)) {
          if (!(await this.keptForms.take(id))) continue

          const kept = this.readKept(id)
          if (kept.saves.last?.name === name && this.areAsSent(kept)) {
            this.keptForms.drop(id)
            continue
          }
          if (isLocked) {
            // The user sees that it is public: a draft of these words must not take it back.
            this.keepForm(id, { ...kept, entryId: this.draftId, saves: { ...kept.saves, knows: true } })
            continue
          }

          const { names } = kept.saves
          this.loading = false // whoever is asked sees what is there
          const isKnown = !name || !names.length || names.includes(name) || names.includes(movedFrom)
          const isSame = this.formName(kept.fields) === this.formName(this.draftNow())
          const choice = isKnown || isSame ? 'over it' : await askWhichStays()
          const saves = choice ? onTopOf(kept.saves, name, isOut) : kept.saves // who hasn't chosen is asked again
          this.showDraft(id, { ...kept, entryId: this.draftId, saves })
          if (choice === 'beside it') this.partFromEntry()
          break
        }
        if (isLocked) void this.keptForms.hold('')
        this.isRestored = !isLocked
      },

      /** `skip` names the fields that the page fills otherwise. */
      showDraft(id: string, { begunAt, fields, isNew, entryId, saves }: KeptForm, skip: string[] = []): void {
        Object.assign(this, { keptAs: id, isNew, draftId: entryId, saves })
        const skipped = begunAt && begunAt === this.$page?.fullPath ? [] : skip
        const page = this as unknown as LocalDraft
        const there = stillThere(fields)
        if (JSON.stringify(there) !== JSON.stringify(fields)) dialogs.toast('有图片已被系统清理，请重新添加')
        for (const [name, value] of Object.entries(there))
          if (!skipped.includes(name))
            page[name] = isRecord(value) && isRecord(page[name]) ? { ...page[name], ...value } : value
        if (skipped.length) this.partFromEntry() // with other pictures it is another
      },

      /** What an earlier form sends may fail while this one is open: then it is offered here, if there is room. */
      async takeBackFailed(skip: string[]): Promise<void> {
        const sending = this.keptForms.sending()
        await this.awaitEarlier(sending)
        const failed = sending.filter((id) => this.keptForms.has(id))
        if (failed.length && this.isUntouched(skip)) await this.offerDraft(skip, failed)
      },

      async awaitEarlier(ids: string[]): Promise<void> {
        this.isEarlierSending = ids.length > 0
        await this.keptForms.awaitSent(ids)
        this.isEarlierSending = false
      },

      /** `skip` names the fields that the page has filled itself. */
      isUntouched(skip: string[]): boolean {
        const typed = (form: string): string =>
          JSON.stringify(Object.entries(JSON.parse(form)).filter(([name]) => !skip.includes(name)))
        return typed(this.formNow()) === typed(this.savedForm)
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
