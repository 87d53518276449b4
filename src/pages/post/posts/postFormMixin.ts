import { defineComponent } from 'vue'
import { homeApi } from '@/api/home'
import { savePost, type SaveVersionFields } from '@/api/publishing'
import type { PostDetail } from '@/api/records'
import * as navigation from '@/platform/navigation'
import type { FieldError } from '#shared/fieldErrors'
import { POST_STATE } from '#shared/states'
import { localDraftMixin, type EntryState } from '@/utils/form/localDraftMixin'
import { getCurrentCityName } from '@/utils/location'
import { coverOf } from '@/utils/media/mediaUrl'
import { isInFront } from '@/utils/page/isInFront'
import { openPage } from '@/utils/page/open'
import { submitGuardMixin } from '@/utils/form/submitGuardMixin'
import type { FormPageForm } from '../form/FormPage.vue'
import { defaultOptions, optionFields, optionsOf, type PublishOptions } from '../options/publishOptions'

/** Settings for one kind of post. */
export interface PostFormConfig {
  /** Identifies the local drafts of this kind. */
  key: string
  typeid: number
  page: navigation.PagePath
  /** Page that opens after publishing. */
  feed: navigation.PagePath
  /** The step before the form, which closes with it after publishing. */
  entry?: navigation.PagePath
  /** Page that opens when the user leaves after saving a draft; by default the home page. */
  home?: navigation.PagePath
  /** Toast if saving a draft fails. */
  draftFailure?: string
}

interface PostFields {
  title: string
  content: string
  imgs: string
  /** Object key of the video. */
  videos?: string
}

/** Members that the page provides. */
interface PostForm {
  /** Fills the form with a stored post. */
  showPost(post: PostDetail): void
  postError(): FieldError | undefined
  /** Uploads local files and returns the fields to send. */
  postFields(isPublic: boolean): Promise<PostFields>
}

/** Members of the form that `PostFormLayout` uses. */
export interface FormLayoutPage extends FormPageForm {
  options: PublishOptions
  saveDraft(): Promise<void>
  preview(): Promise<void>
  publish(): Promise<void>
}

export const PUBLISHING_TEXT = '发布中...'

/** Form of a post: saves it as a draft, previews or publishes it. */
export const postFormMixin = (config: PostFormConfig) =>
  defineComponent({
    mixins: [submitGuardMixin, localDraftMixin(config.key)],

    data() {
      return {
        options: defaultOptions() as PublishOptions,
        showDraftPopup: false,
        isEditing: false,
        city: undefined as Promise<string> | undefined,
      }
    },

    computed: {
      /** This page, typed for `PostFormLayout`. */
      self(): FormLayoutPage {
        return this
      },
    },

    onLoad() {
      this.city = getCurrentCityName().catch(() => '')
    },

    methods: {
      async loadRecord(id: number): Promise<EntryState> {
        const { data } = await homeApi.getDetail(id, true)
        this.options = optionsOf(data)
        this.postForm().showPost(data)
        return { version: data.version, isOut: data.statusid === POST_STATE.public }
      },

      saveDraft(): Promise<void> {
        const { draftFailure = '保存失败，请重试' } = config
        return this.savePost(POST_STATE.draft, draftFailure, () => (this.showDraftPopup = true))
      },

      preview(): Promise<void> {
        return this.savePost(POST_STATE.draft, '预览失败，请重试', (id) =>
          openPage(`${config.page}?id=${id}&preview=1`),
        )
      },

      publish(): Promise<void> {
        const toFeed = (id: number, { imgs, videos }: PostFields): Promise<unknown> => {
          const cover = videos && (imgs || coverOf(videos))
          const feed = navigation.pageUrl(config.feed, { publishSuccess: 'true', publishedId: id, cover })
          const isAfterEntry = `/${navigation.pages().at(-2)?.route}` === config.entry
          return navigation.redirect(feed, isAfterEntry ? 2 : 1)
        }
        return this.savePost(POST_STATE.public, '发布失败，请重试', toFeed)
      },

      /** `next` runs only if this page is still in front: users who left meanwhile aren't moved again. */
      async savePost(
        statusid: number,
        failToast: string,
        next: (id: number, fields: PostFields) => unknown,
      ): Promise<void> {
        const loading = statusid === POST_STATE.public ? PUBLISHING_TEXT : '数据处理中'
        const send = async (save: SaveVersionFields): Promise<void> => {
          const fields = await this.postForm().postFields(statusid === POST_STATE.public)
          const location = await this.city
          const post = { ...optionFields(this.options), ...fields, typeid: config.typeid, statusid }
          const { data } = await savePost({
            ...post,
            ...save,
            lordid: this.draftId,
            ...(location && { location }),
          })
          this.formSaved(Number(data))
          if (isInFront(this)) await next(this.draftId, fields)
        }
        const fieldError = this.postForm().postError()
        await this.sendForm(
          'post-save',
          fieldError,
          () => this.sendDraft(statusid === POST_STATE.public, send),
          {
            loading,
            failToast,
          },
        )
      },

      leave(): void {
        void navigation.relaunch(config.home ?? '/pages/index/index')
      },

      postForm(): PostForm {
        return this as unknown as PostForm
      },
    },
  })
