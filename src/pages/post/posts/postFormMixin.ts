import { defineComponent } from 'vue'
import { homeApi } from '@/api/home'
import { savePost, type SaveVersionFields } from '@/api/publishing'
import type { PostDetail } from '@/api/records'
import * as navigation from '@/platform/navigation'
import type { FieldError } from '#shared/fieldErrors'
import { POST_STATE } from '#shared/states'
import { localDraftMixin, type StoredRecord } from '@/utils/form/localDraftMixin'
import { getCurrentCityName } from '@/utils/location'
import { coverOf } from '@/utils/media/mediaUrl'
import { isInFront } from '@/utils/page/isInFront'
import { openPage } from '@/utils/page/open'
import { submitGuardMixin } from '@/utils/form/submitGuardMixin'
import type { PagedForm } from '../form/FormPage.vue'
import { defaultOptions, optionFields, optionsOf, type PublishOptions } from '../options/publishOptions'

/** What one kind of post has of its own. */
export interface PostFormConfig {
  /** Names its unfinished form on the device. */
  key: string
  typeid: number
  page: navigation.PagePath
  /** Where it appears. */
  feed: navigation.PagePath
  /** The step before the form, which is over as well once the post is out. */
  entry?: navigation.PagePath
  /** Where one goes who has saved a draft, unless it is the first page. */
  home?: navigation.PagePath
  /** Says that a draft could not be saved. */
  draftFailure?: string
}

interface PostFields {
  title: string
  content: string
  imgs: string
  /** Of a video: its key. */
  videos?: string
}

/** What the form brings along. */
interface PostForm {
  /** Fills the form with a stored post. */
  showPost(post: PostDetail): void
  postError(): FieldError | undefined
  /** Uploads what is still on the device. */
  postFields(isPublic: boolean): Promise<PostFields>
}

/** What the frame shows of the form, and calls. */
export interface FormLayoutPage extends PagedForm {
  options: PublishOptions
  saveDraft(): Promise<void>
  preview(): Promise<void>
  publish(): Promise<void>
}

export const PUBLISHING = '发布中...'

/** A form for a post: as a draft, a preview or for everybody. */
export const postFormMixin = (config: PostFormConfig) =>
  defineComponent({
    mixins: [submitGuardMixin, localDraftMixin(config.key)],

    data() {
      return {
        options: defaultOptions() as PublishOptions,
        showDraftPopup: false,
        /** The keyboard is up: its tools take the place of the buttons. */
        isEditing: false,
        city: undefined as Promise<string> | undefined,
      }
    },

    computed: {
      /** For the frame. */
      self(): FormLayoutPage {
        return this
      },
    },

    onLoad() {
      this.city = getCurrentCityName().catch(() => '')
    },

    methods: {
      async loadRecord(id: number): Promise<StoredRecord> {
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

      /** Who leaves while it is being saved stays where he has gone. */
      async savePost(
        statusid: number,
        failToast: string,
        next: (id: number, fields: PostFields) => unknown,
      ): Promise<void> {
        const loading = statusid === POST_STATE.public ? PUBLISHING : '数据处理中'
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
