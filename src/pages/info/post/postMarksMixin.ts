import { defineComponent } from 'vue'
import * as dialogs from '@/platform/dialogs'
import * as events from '@/platform/events'
import type { LordInteraction } from '@/utils/listInteractionState'
import { markToggleMixin } from '@/components/marks/markToggleMixin'
import { endWith } from '@/utils/page/endWith'
import type { PostPage } from './postPage'
import type { PostRecord } from './record'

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
      /** How often the user has changed each mark since the page was opened. */
      _toggles: { like: 0, collect: 0, follow: 0 } as Record<Toggle, number>,
    }
  },

  created() {
    endWith(this, events.on('lord:interaction', this._showMark))
  },

  methods: {
    async toggleLike(): Promise<void> {
      if (this.blockInPreview()) return

      const { lordId, isLiked: active, likeCount: count } = this
      await this.sendLike({ lordId, active, count })
    },

    async toggleCollect(): Promise<void> {
      if (this.blockInPreview()) return

      const { lordId, isCollected: active, collectCount: count } = this
      const { typeid = 0, collectsSilently: silent } = this.postPage()
      const kind = Number(this.detail.typeid) || typeid
      await this.sendCollect({ lordId, active, count }, kind, { silent })
    },

    async toggleFollow(): Promise<void> {
      if (this.blockInPreview()) return

      const follows = await this.sendFollow(this.detail.addcode!, this.isFollowed)
      if (follows === undefined) return
      this._toggles.follow += 1
      this.isFollowed = follows
    },

    /** The server has taken a tap on this page, or one on the post's card just before that opened it. */
    _showMark({ lordId, kind, active, count = 0 }: LordInteraction): void {
      if (lordId !== this.lordId) return

      this._toggles[kind] += 1
      if (kind === 'like') Object.assign(this, { isLiked: active, likeCount: count })
      else Object.assign(this, { isCollected: active, collectCount: count })
    },

    /** Shows what the server knew after `toggles`; what the user has changed since, or is changing, stands. */
    takeMarks(post: PostRecord, toggles: Record<Toggle, number>): void {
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

    postPage(): PostPage {
      throw new Error('the page says what it is')
    },
  },
})
