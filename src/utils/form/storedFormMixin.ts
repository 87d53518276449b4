import { defineComponent } from 'vue'
import { isOut } from '@/api/publishing'
import * as dialogs from '@/platform/dialogs'
import * as locks from '@/platform/locks'
import * as storage from '@/platform/storage'
import { textHash } from '@/platform/textHash'
import { logger } from '@/utils/logger'
import { keptUser } from '@/utils/login/session'
import { randomId } from '@/utils/randomId'
import { forgetUploads } from '@/utils/media/uploadPictures'
import type { ApiError } from '@/utils/request'
import { within } from '@/utils/within'
import {
  clientIdsIn,
  type DraftMarks,
  draftKeyOf,
  fieldsOf,
  isRecord,
  lastLeftFirst,
  type LocalDraft,
  readDraft,
  stillThere,
} from './localDrafts'

/** What a form learns of the record that it shows. */
export interface StoredRecord {
  /** Names what is stored: the `clientId` of the save that wrote it. A server may not tell. */
  version?: string
  /** As it stands it can only be looked at. */
  isLocked?: boolean
}

/** What the form brings along. */
interface StoredForm {
  /** Fills the form with what the server has. */
  loadRecord(id: number): Promise<StoredRecord>
}

const KEEP_MS = 1000
/** So long a form waits to hear what has become of the last one. */
const ASK_MS = 4000
/** A window that was just closed, or loads anew, takes a moment to let go of its draft. */
const LETTING_GO_MS = 500
/** The server's answer when something that a form names is not there any more. */
const GONE = 404
const IS_OUT = '上次提交的内容已发出'

/** What is being sent, by the key of its draft: nobody is offered that, unless it fails. */
const onItsWay = new Map<string, Promise<unknown>>()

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
        /** Names what is filled in until it is saved: the server takes it once, however often it is sent. */
        clientId: randomId(),
        /** It was sent under this `clientId`. */
        isSent: false,
        /** The form that was to be published under it, as `formName` has it: what is changed since is another. */
        sentForm: '',
        /** It is on its way to be published. */
        isPublishing: false,
        /** What the server has of the record, as `StoredRecord` names it. */
        recordVersion: undefined as string | undefined,
        loading: false,
        loadFailed: false,
        /** The form as it was opened or last saved. */
        savedForm: '',
        /** What an earlier visit has left was offered, if there was anything. */
        isRestored: false,
        /** What an earlier visit has sent is still on its way. */
        isEarlierSending: false,
        /** The page is gone; what it sends goes on. */
        isLeft: false,
        /** The session may end while the form is open: its text still belongs to this user. */
        draftOwner: keptUser(),
        /** The key of the draft that is open here: no other window offers it. */
        heldDraft: '',
        draftHeld: undefined as Promise<void> | undefined,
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
      if (onItsWay.has(this.localDraftKey())) dialogs.toast('正在后台提交')
    },

    beforeUnmount() {
      clearTimeout(this.draftTimer)
      if (!onItsWay.has(this.localDraftKey())) void this.holdDraft('')
    },

    methods: {
      /**
       * `skip` names fields that the page fills from its address. They are there already when the same address opens
       * again, as after a login or a restart: what has become of them since is in the draft.
       */
      async openForm(id: string | undefined, skip: string[] = []): Promise<void> {
        this.savedForm = this.formNow()
        this.openedId = this.draftId = parseInt(id ?? '') || 0
        if (this.openedId) return this.loadStored()

        await this.offerDraft(skip, clientIdsIn(storage.keys(), key, this.draftOwner))
        void this.takeBackFailed(skip)
      },

      /** Until the record is in the form, nothing can be written over it. */
      async loadStored(): Promise<void> {
        this.loading = true
        this.loadFailed = false
        try {
          await this.awaitEarlier([this.draftId])
          const { version, isLocked } = await (this as unknown as StoredForm).loadRecord(this.draftId)
          this.recordVersion = version
          this.savedForm = this.formNow()
          if (!isLocked) this.offerChanges()
        } catch (error) {
          logger.error(`[${key}] 加载失败:`, error)
          this.loadFailed = true
        } finally {
          this.loading = false
        }
      },

      /**
       * Runs what sends the form, to be published or only kept. What is on its way is no draft any more; if that fails,
       * it is one again.
       */
      async sendDraft<Result>(
        isPublished: boolean,
        send: (clientId: string) => Promise<Result>,
      ): Promise<Result> {
        const isAnother = !this.draftId && this.sentForm && this.sentForm !== this.formName(this.draftNow())
        if (isAnother) await this.partFromSent()

        this.isSent = true
        this.isPublishing = isPublished
        this.saveLocalDraft()
        const draftKey = this.localDraftKey()
        const sending = send(this.clientId)
        onItsWay.set(draftKey, sending)
        try {
          return await sending
        } catch (error) {
          if ((error as Partial<ApiError>).code === GONE) this.forgetSent()
          this.saveLocalDraft()
          throw error
        } finally {
          this.isPublishing = false
          onItsWay.delete(draftKey)
          if (this.isLeft) void this.holdDraft('')
        }
      },

      /** Files that went with a post which was deleted go up again. */
      forgetSent(): void {
        forgetUploads()
      },

      /** What was to be published may be out, though no reply came: it stays as it is, and this becomes another. */
      async partFromSent(): Promise<void> {
        if (await hasArrived(this.clientId)) dialogs.toast(IS_OUT)
        this.clearLocalDraft()
        this.takeNewId()
      },

      takeNewId(): void {
        this.clientId = randomId()
        this.isSent = false
        this.sentForm = ''
      },

      /** The server has the form as it stands. */
      formSaved(id: number): void {
        if (this.isLeft) dialogs.toast('提交成功')
        onItsWay.delete(this.localDraftKey())
        this.clearLocalDraft()
        this.draftId = id
        this.recordVersion = this.clientId
        this.takeNewId()
        this.savedForm = this.formNow()
      },

      /** The page, with its fields empty again, takes something new. */
      beginNewForm(): void {
        this.clearLocalDraft()
        this.openedId = this.draftId = 0
        this.takeNewId()
        this.savedForm = this.formNow()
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

      /** Each new form has a draft of its own, and so has each record: none is written over another. */
      localDraftKey(): string {
        return draftKeyOf(key, this.draftId || this.clientId, this.draftOwner || keptUser())
      },

      /** A form as it was opened or last saved leaves none, and only takes away what it has offered. */
      saveLocalDraft(): void {
        if (this.draftOwner && this.draftOwner !== keptUser()) return // its user has left this device

        const draft = this.draftNow()
        // Nobody writes while it is on its way: what changes are the names that its pictures get.
        if (this.isPublishing) this.sentForm = this.formName(draft)
        if (JSON.stringify(draft) === this.savedForm) {
          if (this.isRestored) this.dropLocalDraft()
          return
        }
        const marks: DraftMarks = {
          begunAt: this.$page?.fullPath,
          over: this.recordVersion,
          keptAt: Date.now(),
          isSent: this.isSent,
          sentForm: this.sentForm,
        }
        try {
          storage.set(this.localDraftKey(), { ...draft, ...marks })
          void this.holdDraft(this.localDraftKey())
        } catch (error) {
          logger.warn(`[${key}] 本地草稿保存失败`, error)
        }
      },

      /** Everything was taken out again: what is written from now on is another form. */
      dropLocalDraft(): void {
        if (!storage.get(this.localDraftKey())) return

        this.clearLocalDraft()
        this.takeNewId()
      },

      /**
       * Fills a new form with the one of these that was left last and is not open in another window. What has arrived,
       * though its reply got lost, is offered no more; what was written over it since is another.
       */
      async offerDraft(skip: string[], ids: string[]): Promise<void> {
        this.isRestored = true
        this.loading = ids.length > 0
        const left = lastLeftFirst(ids, key, this.draftOwner).filter(
          (id) => !onItsWay.has(draftKeyOf(key, id, this.draftOwner)),
        )
        const isTaken = await this.takeFirstFree(left, skip)
        this.loading = false
        if (left[0] && !isTaken) void this.awaitClosed(left[0], skip)
      },

      async takeFirstFree(ids: string[], skip: string[]): Promise<boolean> {
        for (const id of ids) {
          const draftKey = draftKeyOf(key, id, this.draftOwner)
          const isFree = await within(this.holdDraft(draftKey), LETTING_GO_MS, false)
          // The window that had it may have sent it meanwhile.
          if (!isFree || !storage.get(draftKey)) continue
          await this.takeDraft(id, skip)
          return true
        }
        return false
      },

      /** A draft that is open in another window is offered when that closes, if there is room. */
      async awaitClosed(id: string, skip: string[]): Promise<void> {
        const isOurs = await this.holdDraft(draftKeyOf(key, id, this.draftOwner))
        if (isOurs && this.isUntouched(skip)) await this.offerDraft(skip, [id])
      },

      async takeDraft(id: string, skip: string[]): Promise<void> {
        const draftKey = draftKeyOf(key, id, this.draftOwner)
        const draft = readDraft(draftKey)
        const { isSent = false, sentForm = '' } = draft
        const isOver = isSent && (await hasArrived(id))
        if (isOver) {
          storage.remove(draftKey)
          dialogs.toast(IS_OUT)
          if (!sentForm || sentForm === this.formName(fieldsOf(draft))) return
        } else Object.assign(this, { clientId: id, isSent, sentForm })
        this.showDraft(draft, skip)
        if (isOver) this.saveLocalDraft()
      },

      /**
       * No other window offers this draft, until the form holds another, or none. Resolves once no other window has it
       * open, with false when the form has gone on to another meanwhile.
       */
      async holdDraft(draftKey: string): Promise<boolean> {
        if (draftKey !== this.heldDraft) {
          locks.letGo(this.heldDraft)
          this.heldDraft = draftKey
          this.draftHeld = draftKey ? locks.hold(draftKey) : undefined
        }
        await this.draftHeld
        return draftKey === this.heldDraft
      },

      /** What was changed on this device, unless it has arrived, or something newer is there. */
      offerChanges(): void {
        this.isRestored = true
        const draft = readDraft(this.localDraftKey())
        if (this.recordVersion && draft.over !== this.recordVersion) return this.clearLocalDraft()
        this.showDraft(draft)
      },

      /** `skip` names the fields that the page fills otherwise. */
      showDraft(draft: DraftMarks, skip: string[] = []): void {
        const { begunAt } = draft
        const fields = fieldsOf(draft)
        const skipped = begunAt && begunAt === this.$page?.fullPath ? [] : skip
        const page = this as unknown as LocalDraft
        const there = stillThere(fields)
        if (JSON.stringify(there) !== JSON.stringify(fields)) dialogs.toast('有图片已被系统清理，请重新添加')
        for (const [name, value] of Object.entries(there))
          if (!skipped.includes(name))
            page[name] = isRecord(value) && isRecord(page[name]) ? { ...page[name], ...value } : value
      },

      /** What an earlier form sends may fail while this one is open: then it is offered here, if there is room. */
      async takeBackFailed(skip: string[]): Promise<void> {
        const sending = clientIdsIn([...onItsWay.keys()], key, this.draftOwner)
        const wasSending = await this.awaitEarlier(sending)
        if (wasSending && this.isUntouched(skip)) await this.offerDraft(skip, sending)
      },

      /** `skip` names the fields that the page has filled itself. */
      isUntouched(skip: string[]): boolean {
        const typed = (form: string): string =>
          JSON.stringify(Object.entries(JSON.parse(form)).filter(([name]) => !skip.includes(name)))
        return typed(this.formNow()) === typed(this.savedForm)
      },

      async awaitEarlier(ids: (number | string)[]): Promise<boolean> {
        const sending = ids.flatMap((id) => onItsWay.get(draftKeyOf(key, id, this.draftOwner)) ?? [])
        this.isEarlierSending = sending.length > 0
        await Promise.allSettled(sending)
        this.isEarlierSending = false
        return sending.length > 0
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

/** Whether a new form is out. Nobody may know: the server will know the form again. */
const hasArrived = (clientId: string): Promise<boolean> =>
  within(
    isOut(clientId).catch(() => false),
    ASK_MS,
    false,
  )
