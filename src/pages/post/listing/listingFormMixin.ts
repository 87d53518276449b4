import { defineComponent } from 'vue'
import type { SaveVersionFields } from '@/api/publishing'
import { BOOKED_EFFECTS, withBookedPeople } from '@/components/publish/withBookedPeople'
import * as dialogs from '@/platform/dialogs'
import * as navigation from '@/platform/navigation'
import { confirmDialogMixin } from '@/utils/form/confirmDialogMixin'
import type { FieldError } from '#shared/fieldErrors'
import { DRAFT } from '#shared/states'
import { localDraftMixin, type EntryState } from '@/utils/form/localDraftMixin'
import { uploadPictures } from '@/utils/media/uploadPictures'
import type { ApiError } from '@/utils/request'
import { onUnmount } from '@/utils/page/onUnmount'
import { isInFront } from '@/utils/page/isInFront'
import { onReviewed } from '@/utils/page/onReviewed'
import { openPage } from '@/utils/page/open'
import { submitGuardMixin } from '@/utils/form/submitGuardMixin'
import type ListingFormLayout from './ListingFormLayout.vue'
import type { ListingLayoutPage } from './ListingFormLayout.vue'
import { isReadOnlyAt, type ListingConfig, type Stage } from './listingConfig'
import { type StatusChange, statusChangesOf } from './statusChanges'
import { tipOf, listingTexts } from './texts'

/** Form fields that all listings have. */
export interface ListingFields {
  /** Local paths, or URLs of stored pictures. The first one is the cover. */
  images: string[]
  title: string
  /** HTML. */
  content: string
}

interface StoredListing extends EntryState {
  /** Status number of the server. */
  status: number
  /** Reason for a rejection. */
  remark?: string
}

/** Data that a page sends along with its fields. */
export interface SentListing {
  /** 0 for a new listing. */
  id: number
  save: SaveVersionFields
  /** Publishes the listing or submits it for review. Otherwise it is only saved. */
  isPublished: boolean
  /** Object keys of the uploaded pictures. */
  images: string[]
}

/** Members that the page provides. */
interface ListingForm {
  form: ListingFields
  /** Loads a stored listing into the form. */
  showStored(id: number): Promise<StoredListing>
  fieldError(): FieldError | undefined
  /** Resolves with the listing's id, and its new status if the reply contains it. */
  send(listing: SentListing): Promise<{ id: number; status?: number }>
  afterPublishing(): unknown
  /** Reports a saved draft instead of the default dialog. */
  tellSaved?(): void
}

const CLOSE_DELAY_MS = 600

/** Form of a listing: saves it as a draft, publishes it or submits it for review, and takes it offline. */
export const listingFormMixin = (config: ListingConfig) => {
  const texts = listingTexts(config)
  const statusChanges = statusChangesOf(config, texts)
  return defineComponent({
    mixins: [localDraftMixin(config.key), submitGuardMixin, confirmDialogMixin],

    data() {
      return {
        word: config.word,
        status: DRAFT as number,
        remark: '',
        showDraftPopup: false,
        isEditing: false,
      }
    },

    computed: {
      /** This page, typed for `ListingFormLayout`. */
      self(): ListingLayoutPage {
        return this as typeof this & { form: ListingFields }
      },

      stage(): Stage {
        return config.stages[this.status] ?? 'draft'
      },

      isLocked(): boolean {
        return isReadOnlyAt(this.stage)
      },

      tip(): string {
        return tipOf(this.stage, texts, this.remark)
      },
    },

    watch: {
      /** A form that is detached from its stored listing becomes a new draft. */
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

      async loadRecord(id: number): Promise<EntryState> {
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

      /** `next` runs only if this page is still in front: users who left meanwhile aren't moved again. */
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

      /** Shows the current state if the listing is read-only by now. The local draft keeps the user's changes. */
      async reloadIfLocked(error: Partial<ApiError>): Promise<never> {
        const isLocked = error.code === 409 && !error.data?.field
        if (isLocked && this.draftId) await this.loadStored()
        throw error
      },

      /** Reloads the listing after its review. No input is lost, because it is read-only during the review. */
      async reloadIfReviewed(): Promise<void> {
        const isWaiting = this.stage === 'inReview' || this.stage === 'offlineInReview'
        if (!isWaiting || !isInFront(this)) return

        const { status } = await this.listingForm().showStored(this.draftId)
        if (status !== this.status) await this.loadStored()
      },

      withdraw(): void {
        this.confirmStatusChange(statusChanges.withdraw, this.loadStored)
      },

      /** Reloads the listing afterwards: items that were sold while the form was open must not be offered again. */
      async takeOffline(): Promise<void> {
        const { takeOffline } = statusChanges
        const question = await withBookedPeople(takeOffline.question, this.draftId, texts.offlineEffect)
        this.confirmStatusChange({ ...takeOffline, question }, this.loadStored)
      },

      async remove(): Promise<void> {
        const question = await withBookedPeople(
          statusChanges.remove.question,
          this.draftId,
          BOOKED_EFFECTS.delete,
        )
        this.confirmStatusChange({ ...statusChanges.remove, question }, () =>
          this.closeFormIn(CLOSE_DELAY_MS, '/pages/post/post'),
        )
      },

      /** If the server refuses, the status may have changed elsewhere: the listing is reloaded. */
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
