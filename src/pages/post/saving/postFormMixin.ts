import { defineComponent } from 'vue'
import { homeApi } from '@/api/home'
import { savePost } from '@/api/publishing'
import type { PostDetail } from '@/api/records'
import * as navigation from '@/platform/navigation'
import type { Fault } from '@/utils/form/faults'
import { type LocalDraft, localDraftMixin } from '@/utils/form/localDraftMixin'
import { getCurrentCityName } from '@/utils/location'
import { logger } from '@/utils/logger'
import { coverOf } from '@/utils/media/mediaUrl'
import { isInFront } from '@/utils/page/isInFront'
import { openPage } from '@/utils/page/open'
import { submitGuardMixin } from '@/utils/submitGuardMixin'
import { defaultOptions, optionFields, optionsOf, type PublishOptions } from '../options/publishOptions'

/** What one kind of post has of its own. */
export interface PostKind {
  /** Names its unfinished form on the device. */
  key: string
  typeid: number
  /** The page of one, and the feed where it appears. */
  page: navigation.PagePath
  feed: navigation.PagePath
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
  postFault(): Fault | undefined
  /** Uploads what is still on the device. */
  postFields(isPublic: boolean): Promise<PostFields>
}

/** What the frame shows of the form, and calls. */
export interface FramedForm {
  options: PublishOptions
  loading: boolean
  loadFailed: boolean
  showDraftPopup: boolean
  isEditing: boolean
  loadPost(): Promise<void>
  saveDraft(): Promise<void>
  preview(): Promise<void>
  publish(): Promise<void>
  goToFeed(): void
}

const [DRAFT, PUBLIC] = [0, 5]
const KEEP_MS = 1000
export const PUBLISHING = '发布中...'

/**
 * A form for a post: as a draft, a preview or for everybody. The page calls `openForm` when it loads, and names its
 * own fields in `localDraftFields`: what stands in them outlives the app until it is saved.
 */
export const postFormMixin = (kind: PostKind) =>
  defineComponent({
    mixins: [submitGuardMixin, localDraftMixin],

    data() {
      return {
        options: defaultOptions() as PublishOptions,
        /** The stored post that the form writes; 0: none yet. */
        draftId: 0,
        /** Of the stored post that it was opened with. */
        openedId: 0,
        loading: false,
        loadFailed: false,
        showDraftPopup: false,
        /** The keyboard is up: its tools take the place of the buttons. */
        isEditing: false,
        /** The form as it was opened or last saved. */
        savedForm: '',
        city: undefined as Promise<string> | undefined,
        draftTimer: undefined as ReturnType<typeof setTimeout> | undefined,
      }
    },

    computed: {
      /** For the frame. */
      framed(): FramedForm {
        return this
      },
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
      async openForm(lordid: string | undefined, skip: string[] = []): Promise<void> {
        this.city = getCurrentCityName().catch(() => '')
        this.savedForm = this.formNow()
        this.openedId = this.draftId = parseInt(lordid ?? '') || 0
        if (this.openedId) await this.loadPost()
        else this.restoreLocalDraft({ skip })
      },

      /** Until the post is in the form, nothing can be written over it. */
      async loadPost(): Promise<void> {
        this.loading = true
        this.loadFailed = false
        try {
          const { data } = await homeApi.getDetail(this.openedId, true)
          this.options = optionsOf(data)
          this.postForm().showPost(data)
          this.savedForm = this.formNow()
          this.restoreLocalDraft()
        } catch (error) {
          logger.error('[post] 加载草稿失败:', error)
          this.loadFailed = true
        } finally {
          this.loading = false
        }
      },

      saveDraft(): Promise<void> {
        return this.savePost(DRAFT, '草稿保存失败，请重试', () => (this.showDraftPopup = true))
      },

      preview(): Promise<void> {
        return this.savePost(DRAFT, '预览失败，请重试', (id) => openPage(`${kind.page}?id=${id}&preview=1`))
      },

      publish(): Promise<void> {
        const toFeed = (id: number, { imgs, videos }: PostFields): Promise<unknown> => {
          const cover = videos && (imgs || coverOf(videos))
          return navigation.redirect(
            navigation.pageUrl(kind.feed, { publishSuccess: 'true', publishedId: id, cover }),
          )
        }
        return this.savePost(PUBLIC, '发布失败，请重试', toFeed)
      },

      /** Who leaves while it is being saved stays where he has gone. */
      async savePost(
        statusid: number,
        failToast: string,
        next: (id: number, fields: PostFields) => unknown,
      ): Promise<void> {
        const send = async (clientId: string): Promise<void> => {
          const fields = await this.postForm().postFields(statusid === PUBLIC)
          const location = await this.city
          const post = { ...optionFields(this.options), ...fields, typeid: kind.typeid, statusid }
          const { data } = await savePost({
            ...post,
            lordid: this.draftId,
            clientId,
            ...(location && { location }),
          })
          this.draftId = Number(data)
          this.savedForm = this.formNow()
          this.clearLocalDraft()
          if (isInFront(this)) await next(this.draftId, fields)
        }
        const loading = statusid === PUBLIC ? PUBLISHING : '数据处理中'
        await this.sendForm('post-save', this.postForm().postFault(), send, { loading, failToast })
      },

      goToFeed(): void {
        void navigation.redirect(kind.feed)
      },

      localDraftKey(): string {
        return this.openedId ? `${kind.key}_${this.openedId}` : kind.key
      },

      localDraftEmpty(draft: LocalDraft): boolean {
        return asText(draft) === this.savedForm
      },

      formNow(): string {
        const page = this as unknown as LocalDraft
        return asText(Object.fromEntries(this.localDraftFields().map((name) => [name, page[name]])))
      },

      postForm(): PostForm {
        return this as unknown as PostForm
      },
    },
  })

/** The id comes with the first save, and is no change. */
const asText = ({ draftId: _id, ...form }: LocalDraft): string => JSON.stringify(form)
