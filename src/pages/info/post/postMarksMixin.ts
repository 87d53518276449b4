/*
 * Keeps the like, favourite and follow of one post in step with taps, broadcasts and server
 * replies. The toggles for likes and favourites write no fields here: the new values arrive
 * through 'lord:interaction', so a tap on a card elsewhere takes the same path. A follow is taken
 * from the toggle's result. Replies pass through `takeMarks`, which judges each mark by its own
 * time.
 */
import { defineComponent } from 'vue'
import * as dialogs from '@/platform/dialogs'
import * as events from '@/platform/events'
import {
  isMarkNewer,
  markAfter,
  toggleCollect,
  toggleFollow,
  toggleLike,
} from '@/components/marks/toggleMark'
import type { LordInteraction } from '@/utils/listInteractionState'
import { endWith } from '@/utils/page/endWith'
import type { PostPage } from './postPage'
import type { PostRecord } from './record'

/** The viewer's marks on the post of a page. */
export const postMarksMixin = defineComponent({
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
    }
  },

  created() {
    // Subscribing in `created` also catches a broadcast that comes while the post is still
    // loading.
    endWith(this, events.on('lord:interaction', this._showMark))
  },

  methods: {
    async toggleLike(): Promise<void> {
      if (!this.blockInPreview())
        await toggleLike(this.lordId, { active: this.isLiked, count: this.likeCount })
    },

    async toggleCollect(): Promise<void> {
      if (this.blockInPreview()) return

      const { typeid = 0, collectsSilently: silent } = this.postPage()
      const shown = { active: this.isCollected, count: this.collectCount }
      // The post's own type comes first, as a number: '31' becomes 31. A missing, zero or
      // unreadable type falls back to the page's, then to 0.
      await toggleCollect(this.lordId, shown, Number(this.detail.typeid) || typeid, { silent })
    },

    async toggleFollow(): Promise<void> {
      // Follows belong to the author, so this passes `addcode` and not the post's id.
      if (!this.blockInPreview())
        this.isFollowed = await toggleFollow(this.detail.addcode ?? '', this.isFollowed)
    },

    /** After a tap on this page, or on the post's card just before that opened it. */
    _showMark({ lordId, kind, ...change }: LordInteraction): void {
      if (lordId !== this.lordId) return

      if (kind === 'like') {
        const { active, count } = markAfter(change, { active: this.isLiked, count: this.likeCount })
        Object.assign(this, { isLiked: active, likeCount: count })
      } else {
        const { active, count } = markAfter(change, { active: this.isCollected, count: this.collectCount })
        Object.assign(this, { isCollected: active, collectCount: count })
      }
    },

    /** Shows what the server knew at `time`; what the user has changed since, or is changing, stands. */
    takeMarks(post: PostRecord, time: number): void {
      // If the request left at 1000 and the user liked at 1500, the reply's like and its count are
      // both skipped, while its favourite is still taken.
      if (!isMarkNewer('like', this.lordId, time)) {
        this.isLiked = Boolean(post.isdianzan)
        this.likeCount = post.laud || 0
      }
      if (!isMarkNewer('collect', this.lordId, time)) {
        this.isCollected = Boolean(post.isshoucang)
        this.collectCount = post.keepnum || post.collectCount || 0
      }
      if (!isMarkNewer('follow', post.addcode ?? '', time)) this.isFollowed = Boolean(post.guanzhuta)
    },

    /** Tells that a preview takes no actions; true when this is one. */
    blockInPreview(): boolean {
      // Returning the flag lets callers show the message and stop in a single condition.
      if (this.isPreview) dialogs.toast('预览页面不可操作')
      return this.isPreview
    },

    postPage(): PostPage {
      // A page has to override this; `toggleCollect` calls it outside previews.
      throw new Error('the page says what it is')
    },
  },
})
