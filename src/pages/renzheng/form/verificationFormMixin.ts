import { defineComponent } from 'vue'
import type { SaveVersionFields } from '@/api/publishing'
import { submitRenzheng, type RenzhengStatus } from '@/api/renzheng'
import * as files from '@/platform/files'
import { confirmDialogMixin } from '@/utils/form/confirmDialogMixin'
import type { FieldError } from '#shared/fieldErrors'
import { localDraftMixin } from '@/utils/form/localDraftMixin'
import { logger } from '@/utils/logger'
import { resolveMediaUrl } from '@/utils/media/mediaUrl'
import { choosePicture } from '@/utils/media/uploadPictures'
import { returnTo } from '@/utils/page/goBack'
import { showFailure } from '@/utils/request/showFailure'
import { submitGuardMixin } from '@/utils/form/submitGuardMixin'
import { VERIFICATION } from '#shared/states'
import { verificationStatusMixin } from '../status/verificationStatusMixin'
import { OVERVIEW_PAGE, blocksApplication } from '../status/kinds'
import { type DocumentPhoto, noPhoto, uploadDocument } from './documentPhotos'
import { lastApplication } from './lastApplication'
import { type ApplicationRecord, type FormKind, rejectionNotice, rejectReasonOf } from './records'

type Form = Record<string, string | DocumentPhoto>

/** Differences between the application forms. */
export interface FormSpec<OwnForm extends Form> {
  kind: FormKind
  statusField: keyof RenzhengStatus
  empty: () => OwnForm
  /** Converts an earlier application to values of the form. */
  extract: (record: ApplicationRecord) => Record<keyof OwnForm, string>
  /** The request to send, and the first error in the form. */
  application: (form: OwnForm) => { request: object; fieldError: FieldError | undefined }
  /** Statuses in which the user can't apply, with the banner and the message after a tap on the button. */
  blockedStatuses: Record<number, { banner: string; answer: string }>
  /** Photos by group: while one is uploading, the user can't choose another one of its group. */
  photos: { names: string[]; failText: string }[]
}

const BUTTON_TEXTS: Record<number, string> = {
  [VERIFICATION.inReview]: '审核中',
  [VERIFICATION.verified]: '已认证',
  [VERIFICATION.rejected]: '重新认证',
}

/**
 * Application form with photos of documents. It keeps a local draft, and restores a rejected application without
 * overwriting new input.
 */
export const verificationFormMixin = <OwnForm extends Form>(spec: FormSpec<OwnForm>) =>
  defineComponent({
    mixins: [
      verificationStatusMixin,
      localDraftMixin(`renzheng_${spec.kind}`),
      submitGuardMixin,
      confirmDialogMixin,
    ],

    data() {
      return {
        form: spec.empty() as OwnForm,
        /** Names of the photos that are being uploaded. */
        uploading: [] as string[],
        rejectReason: '',
      }
    },

    computed: {
      renzhengStatus(): number {
        return this.authStatus[spec.statusField]
      },

      notice(): { banner?: string; bannerNote?: string; isAlert?: boolean } {
        if (this.renzhengStatus !== VERIFICATION.rejected)
          return { banner: spec.blockedStatuses[this.renzhengStatus]?.banner }
        return rejectionNotice(this.rejectReason)
      },

      btnText(): string {
        return BUTTON_TEXTS[this.renzhengStatus] ?? '确认并提交'
      },

      /** All photos are uploaded, and the status allows an application. */
      canSubmit(): boolean {
        const names = spec.photos.flatMap((group) => group.names)
        return !blocksApplication(this.renzhengStatus) && names.every((name) => this.photo(name).src)
      },
    },

    async onLoad() {
      await this.openForm(undefined)
      this.resumeUploads()
      await this.loadApplication()
    },

    methods: {
      localDraftFields: () => ['form'],

      async loadApplication(): Promise<void> {
        await this.loadAuthStatus()
        if (this.renzhengStatus === VERIFICATION.rejected) await this.restoreRejectedApply()
        // The server has the application, even if its reply was lost: deletes the draft with the personal data.
        else if (blocksApplication(this.renzhengStatus)) this.formSaved(0)
      },

      reloadForOfflineRetry(): Promise<void> {
        return this.loadApplication()
      },

      async restoreRejectedApply(): Promise<void> {
        const record = await lastApplication(spec.kind)
        if (!record) return

        this.rejectReason = rejectReasonOf(record) || this.rejectReason
        const isUntouched = this.currentForm() === this.savedForm
        this.fillForm(spec.extract(record))
        if (isUntouched) this.savedForm = this.currentForm() // the server has it all, so the phone needs no draft
      },

      /** Fills only empty fields. */
      fillForm(known: Record<string, string>): void {
        const form: Form = this.form
        for (const [name, value] of Object.entries(known)) {
          const field = form[name]
          if (!value) continue
          if (typeof field === 'string') form[name] = field || value
          else if (!field?.path) form[name] = { path: resolveMediaUrl(value), src: value }
        }
      },

      photo(name: string): DocumentPhoto {
        return this.form[name] as DocumentPhoto
      },

      async choosePhoto(name: string): Promise<void> {
        const { names, failText } = spec.photos.find((group) => group.names.includes(name))!
        const isBusy = (): boolean => names.some((other) => this.uploading.includes(other))
        if (isBusy()) return

        const path = await choosePicture()
        if (path && !isBusy()) await this.sendPhoto(name, path, failText)
      },

      /** Shows the new photo at once. The form can't be sent until it is uploaded; a failure restores the old photo. */
      async sendPhoto(name: string, path: string, failText: string): Promise<void> {
        const form: Form = this.form
        const previous = form[name]!
        form[name] = { path, src: '' }
        this.uploading.push(name)
        try {
          form[name] = { path, src: await uploadDocument(path) }
        } catch (error) {
          logger.error('[renzheng] 证件上传失败:', error)
          form[name] = previous
          showFailure(error, failText)
        } finally {
          this.uploading = this.uploading.filter((other) => other !== name)
        }
      },

      /** Restarts uploads that were interrupted when the app closed. */
      resumeUploads(): void {
        for (const { names, failText } of spec.photos)
          for (const name of names) {
            const { path, src } = this.photo(name)
            if (!path || src) continue
            const form: Form = this.form
            form[name] = noPhoto()
            if (files.exists(path)) void this.sendPhoto(name, path, failText)
          }
      },

      async submitAuth(): Promise<void> {
        const { request, fieldError } = spec.application(this.form as OwnForm)
        const blocked = spec.blockedStatuses[this.renzhengStatus]
        const send = async ({ clientId }: SaveVersionFields): Promise<void> => {
          await submitRenzheng(spec.kind, request, clientId)
          this.formSaved(0)
          this.authStatus = { ...this.authStatus, [spec.statusField]: VERIFICATION.inReview }
          this.openConfirm(
            { title: '提交成功', content: '认证信息已提交，等待审核', showCancel: false },
            () => returnTo(OVERVIEW_PAGE),
          )
        }
        await this.sendForm(
          'submit-auth',
          blocked ? { field: '', text: blocked.answer } : fieldError,
          () => this.sendDraft(true, send),
          { failToast: '提交失败，请重试' },
        )
      },
    },
  })
