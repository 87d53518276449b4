/*
 * Holds the like, collect and follow state of a post and changes it when the user taps. Each
 * toggle sends the current state through `markToggleMixin` and applies the answer only if there is
 * one, counting the change in `_toggles`. A page that loads the post passes the counts from before
 * its request to `takeMarks`, so that a late reply can't undo a newer tap.
 */
import { defineComponent } from 'vue'
import * as dialogs from '@/platform/dialogs'
import { markToggleMixin } from '../markToggleMixin'
import type { PostPage } from './postPage'
import type { PostRecord } from './record'

/**
 * These names also end the lock names, as in `interaction-like`, so both must change together.
 */
type Toggle = 'like' | 'collect' | 'follow'

/** The viewer's marks on the post of a page. */
export const postMarksMixin = defineComponent({
  mixins: [markToggleMixin],

  data() {
    return {
      lordId: '',
      isPreview: false,
      detail: {} as PostRecord,
      isLiked: false,
      isCollected: false,
      isFollowed: false,
      likeCount: 0,
      collectCount: 0,
      /** How often the user has changed each mark on this page. */
      _toggles: { like: 0, collect: 0, follow: 0 } as Record<Toggle, number>,
    }
  },

  methods: {
    // State and count change only after the answer, so a failed or refused request needs no
    // rollback.
    async toggleLike(): Promise<void> {
      if (this.blockInPreview()) return

      const { lordId, isLiked: active, likeCount: count } = this
      const mark = await this.sendLike({ lordId, active, count })
      if (!mark) return
      this._toggles.like += 1
      this.isLiked = mark.active
      this.likeCount = mark.count
    },

    async toggleCollect(): Promise<void> {
      if (this.blockInPreview()) return

      const { lordId, isCollected: active, collectCount: count } = this
      const { typeid = 0, collectsSilently: silent } = this.postPage()
      // The post's own type wins; if it is missing, zero or not a number, the page's type is used.
      const kind = Number(this.detail.typeid) || typeid
      const mark = await this.sendCollect({ lordId, active, count }, kind, { silent })
      if (!mark) return
      this._toggles.collect += 1
      this.isCollected = mark.active
      this.collectCount = mark.count
    },

    async toggleFollow(): Promise<void> {
      if (this.blockInPreview()) return

      const follows = await this.sendFollow(this.detail.addcode!, this.isFollowed)
      // Compares with undefined because false is a valid answer: the user no longer follows.
      if (follows === undefined) return
      this._toggles.follow += 1
      this.isFollowed = follows
    },

    /** Shows what the server knew after `toggles`; what the user has changed since, or is changing, stands. */
    takeMarks(post: PostRecord, toggles: Record<Toggle, number>): void {
      // `toggles` must be a copy, since `_toggles` is changed in place and would always equal
      // itself. Example: copied at like 0, then the user likes the post, giving 1; the reply's
      // like is ignored, but its collect and follow still apply.
      const isCurrent = (toggle: Toggle): boolean =>
        toggles[toggle] === this._toggles[toggle] && !this.isSubmitLocked(`interaction-${toggle}`)

      if (isCurrent('like')) {
        this.isLiked = Boolean(post.isdianzan)
        this.likeCount = post.laud || 0
      }
      if (isCurrent('collect')) {
        this.isCollected = Boolean(post.isshoucang)
        this.collectCount = post.keepnum || post.collectCount || 0
      }
      if (isCurrent('follow')) this.isFollowed = Boolean(post.guanzhuta)
    },

    /** Tells that a preview takes no actions; true when this is one. */
    blockInPreview(): boolean {
      if (this.isPreview) dialogs.toast('预览页面不可操作')
      return this.isPreview
    },

    // The page must override this; `toggleCollect` depends on it.
    postPage(): PostPage {
      throw new Error('the page says what it is')
    },
  },
})
