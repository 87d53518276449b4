import { defineComponent } from 'vue'
import type { SaveVersionFields } from '@/api/publishing'
import * as dialogs from '@/platform/dialogs'
import * as navigation from '@/platform/navigation'
import { confirmDialogMixin } from '@/utils/form/confirmDialogMixin'
import type { FieldError } from '#shared/fieldErrors'
import { DRAFT } from '#shared/states'
import { localDraftMixin, type StoredRecord } from '@/utils/form/localDraftMixin'
import { uploadPictures } from '@/utils/media/uploadPictures'
import type { ApiError } from '@/utils/request'
import { onUnmount } from '@/utils/page/onUnmount'
import { isInFront } from '@/utils/page/isInFront'
import { onReviewed } from '@/utils/page/onReviewed'
import { openPage } from '@/utils/page/open'
import { submitGuardMixin } from '@/utils/form/submitGuardMixin'
import type ListingFormLayout from './ListingFormLayout.vue'
import type { ListedForm } from './ListingFormLayout.vue'
import { isLockedAt, type ListingConfig, type Stage } from './listingConfig'
import { type StatusChange, statusChangesOf } from './statusChanges'
import { tipOf, listingTexts } from './texts'

/** What every form of something offered holds, besides fields of its own. */
export interface ListingFields {
  /** Files of the device, or addresses of what is stored; the first is the cover. */
  images: string[]
  title: string
  /** HTML. */
  content: string
}

interface StoredListing extends StoredRecord {
  /** By the numbers of the server. */
  status: number
  /** Why a review has refused it. */
  remark?: string
}

/** A form on its way: with these its server knows it, and its pictures. */
export interface SentListing {
  /** 0 for a new one. */
  id: number
  save: SaveVersionFields
  /** For everybody, or for the review before that; else it is only kept. */
  isPublished: boolean
  /** Keys. */
  images: string[]
}

/** What the form brings along. */
interface ListingForm {
  form: ListingFields
  /** Fills the form. */
  showStored(id: number): Promise<StoredListing>
  fieldError(): FieldError | undefined
  /** Resolves with its id and, where a save changes that, how it stands. */
  send(listing: SentListing): Promise<{ id: number; status?: number }>
  /** What follows once it is out. */
  afterPublishing(): unknown
  /** Says that it is saved, if not by the usual dialog. */
  tellSaved?(): void
}

const CLOSE_DELAY_MS = 600

/** A form for something that one offers: kept as a draft, published, maybe after a review, and taken back again. */
export const listingFormMixin = (config: ListingConfig) => {
  const texts = listingTexts(config)
  const statusChanges = statusChangesOf(config, texts)
  return defineComponent({
    mixins: [localDraftMixin(config.key), submitGuardMixin, confirmDialogMixin],

    data() {
      return {
        word: config.word,
        /** By the numbers of the server. */
        status: DRAFT as number,
        remark: '',
        showDraftPopup: false,
        /** The keyboard is up: its tools take the place of the buttons. */
        isEditing: false,
      }
    },

    computed: {
      /** For the frame. The page brings the fields. */
      self(): ListedForm {
        return this as typeof this & { form: ListingFields }
      },

      stage(): Stage {
        return config.stages[this.status] ?? 'draft'
      },

      isLocked(): boolean {
        return isLockedAt(this.stage)
      },

      tip(): string {
        return tipOf(this.stage, texts, this.remark)
      },
    },

    watch: {
      /** It has parted from what it was written over. */
      draftId: {
        flush: 'sync',
        handler(id: number): void {
          if (!id) Object.assign(this, { status: DRAFT, remark: '' })
        },
      },
    },

    created() {
      onUnmount(this, onReviewed(this.reloadIfReviewed))
    },

    onLoad({ id }) {
      void this.openForm(id)
    },

    methods: {
      localDraftFields: () => ['form'],

      async loadRecord(id: number): Promise<StoredRecord> {
        const { status, remark = '', version } = await this.listingForm().showStored(id)
        this.status = status
        this.remark = remark
        return { version, isOut: this.isLocked, isLocked: this.isLocked }
      },

      saveDraft(): Promise<void> {
        return this.save(false, '保存中...', '保存失败，请重试', () => {
          const { tellSaved = () => (this.showDraftPopup = true) } = this.listingForm()
          tellSaved()
        })
      },

      async preview(): Promise<void> {
        if (this.isLocked) return openPage(`${config.page}?id=${this.draftId}`)

        await this.save(false, '生成预览...', '预览失败，请重试', () => {
          if (texts.previewToast) dialogs.toast(texts.previewToast)
          void openPage(`${config.page}?id=${this.draftId}&preview=1`)
        })
      },

      async publish(): Promise<void> {
        const { fieldError, afterPublishing } = this.listingForm()
        const send = () => this.save(true, texts.publishing, texts.publishFailure, afterPublishing)
        if (!texts.publishQuestion) return send()

        const error = fieldError()
        if (error) return this.showFieldError(error)
        this.openConfirm({ content: texts.publishQuestion, confirmText: texts.publishConfirmText }, send)
      },

      /** Who leaves while it is being saved stays where he has gone. */
      async save(
        isPublished: boolean,
        loading: string,
        failToast: string,
        next: () => unknown,
      ): Promise<void> {
        const { form, fieldError, send } = this.listingForm()
        const uploadAndSend = async (save: SaveVersionFields): Promise<void> => {
          form.content = await (this.$refs.layout as InstanceType<typeof ListingFormLayout>).syncContent()
          const images = await uploadPictures(form.images)
          const { id, status = this.status } = await send({ id: this.draftId, save, isPublished, images })
          this.formSaved(id)
          this.status = status
          if (isInFront(this)) await next()
        }
        const save = () => this.sendDraft(isPublished, uploadAndSend).catch(this.reloadIfLocked)
        await this.sendForm('listing-save', fieldError(), save, { loading, failToast })
      },

      /** What can't be changed any more is shown as it stands. The words that were written here wait until it can. */
      async reloadIfLocked(error: Partial<ApiError>): Promise<never> {
        const isLocked = error.code === 409 && !error.data?.field
        if (isLocked && this.draftId) await this.loadStored()
        throw error
      },

      /** What a reviewer has in hand can't be changed here, so nothing that was typed is lost. */
      async reloadIfReviewed(): Promise<void> {
        const isWaiting = this.stage === 'inReview' || this.stage === 'offlineInReview'
        if (!isWaiting || !isInFront(this)) return

        const { status } = await this.listingForm().showStored(this.draftId)
        if (status !== this.status) await this.loadStored()
      },

      withdraw(): void {
        this.confirmStatusChange(statusChanges.withdraw, this.loadStored)
      },

      /** What was sold while the form was open is not for sale again. */
      takeOffline(): void {
        this.confirmStatusChange(statusChanges.takeOffline, this.loadStored)
      },

      remove(): void {
        this.confirmStatusChange(statusChanges.remove, () =>
          this.closeFormIn(CLOSE_DELAY_MS, '/pages/post/post'),
        )
      },

      /** If the server refuses, it stands otherwise than this form knows. */
      confirmStatusChange({ question, loading, run, successToast }: StatusChange, next: () => unknown): void {
        const failToast = `${question.confirmText}失败，请重试`
        const change = async (): Promise<void> => {
          await run(this.draftId)
          await next()
          dialogs.toast(successToast)
        }
        this.openConfirm(question, async () => {
          const options = { key: 'listing-move', loading, failToast, rethrow: true }
          await this.guardedSubmit(change, options).catch(({ code }) => code && this.loadStored())
        })
      },

      showLockedToast(): void {
        if (texts.lockedToast) dialogs.toast(texts.lockedToast)
      },

      leave(): void {
        void navigation.relaunch('/pages/index/index')
      },

      listingForm(): ListingForm {
        return this as unknown as ListingForm
      },
    },
  })
}
