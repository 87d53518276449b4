/*
 * Shows on list cards whether the user has liked or collected each post, and toggles these marks.
 * A list is registered by `syncListInteractionState`, which marks its cards from the stored ids
 * and then from the server's states. A tap goes through `toggleLike` or `toggleCollect`, and the
 * event "lord:interaction" carries the result to the registered lists of each component with this
 * mixin. Cards are changed in place, through the field names from `interactionKeys`. Whether the
 * server has the state endpoint is remembered for all components together.
 */
import { defineComponent, toRaw } from 'vue'
import * as events from '@/platform/events'
import {
  listInteractionState,
  type InteractionKind,
  type LordInteraction,
} from '@/utils/marks/listInteractionState'
import { logger } from '@/utils/logger'
import { onUnmount } from '@/utils/page/onUnmount'
import { http } from '@/utils/request'
import { currentUserId, isLoggedIn } from '@/utils/login/session'
import { hasToggledSince, stateAfterToggle, type ShownMark, toggleCollect, toggleLike } from './toggleMark'

/** A card of a list. `interactionKeys` names the fields for its marks and counts. */
export type ListItem = Record<string, any>

/**
 * Each value is the name of a field on the card, not its content.
 */
export interface InteractionKeys {
  id: string
  liked: string
  likeCount: string
  collected: string
  collectCount: string
  typeid: string
}

const DEFAULT_KEYS: InteractionKeys = {
  id: 'id',
  liked: 'isLiked',
  likeCount: 'likeCount',
  collected: 'isCollected',
  collectCount: 'collectCount',
  typeid: 'typeid',
}

/**
 * States by post id. A missing id or field means that the state is unknown, not that the mark is
 * off.
 */
type ServerStates = Record<string, { liked?: boolean; collected?: boolean }>

const KINDS: InteractionKind[] = ['like', 'collect']
const MAX_SYNCED_LISTS = 3
/**
 * Maximum number of ids in a request, whose URL contains them. A longer list sends its last ids: only they
 * are new.
 */
const MAX_REQUESTED_IDS = 200
/** For this time after a toggle, states from the server may be outdated and are ignored. */
const RECENT_TOGGLE_MS = 5000

/**
 * Outside the component, so that after one reply saying the endpoint doesn't exist no list asks
 * again until the app is reloaded.
 */
let hasStateEndpoint = true

/** Likes and favourites on the cards of a list, kept in sync across all open pages. */
export const listInteractionMixin = defineComponent({
  data() {
    return {
      _interactionLists: [] as ListItem[][],
    }
  },

  created() {
    onUnmount(this, events.on('lord:interaction', this._onLordInteraction))
  },

  methods: {
    // A component whose rows use other field names defines its own version, which takes precedence
    // over the mixin's.
    interactionKeys(): InteractionKeys {
      return DEFAULT_KEYS
    },

    // Gives an empty string for a missing card or id, which callers treat as no post. Ids become
    // strings so that 5 and "5" match.
    listItemId(item: ListItem | null | undefined): string {
      return String(item?.[this.interactionKeys().id] ?? '')
    },

    // A missing count, or text that isn't a number, counts as 0, so that later sums don't turn
    // into NaN.
    listInteractionCount(item: ListItem, kind: InteractionKind): number {
      const { likeCount, collectCount } = this.interactionKeys()
      return Number(item[kind === 'like' ? likeCount : collectCount]) || 0
    },

    setListInteractionCount(item: ListItem, kind: InteractionKind, value: number): void {
      const { likeCount, collectCount } = this.interactionKeys()
      item[kind === 'like' ? likeCount : collectCount] = Math.max(0, value)
    },

    /** Marks the cards by the states stored on the phone, then by those from the server. Never rejects. */
    async syncListInteractionState(list: ListItem[]): Promise<void> {
      // Compares raw objects, since the stored list is a reactive proxy and the given one may not
      // be. Otherwise the same list could be registered twice.
      const others = this._interactionLists.filter((known) => toRaw(known) !== toRaw(list))
      if (!list.some(Boolean)) return

      // The newest list goes last and the oldest drops out: with A, B and C known, D leaves B, C
      // and D. Cards in A then no longer follow toggles made elsewhere.
      this._interactionLists = [...others, list].slice(-MAX_SYNCED_LISTS)
      // Reads the list back through `this` to get proxies. Writing to the raw rows would not
      // update the screen.
      const items = this._interactionLists.at(-1)!.filter((item) => this.listItemId(item)) // reactive rows
      // Stored ids only switch marks on. A mark that the card already shows stays, even if its id
      // isn't stored; switching it off is left to the server's states.
      for (const kind of KINDS) {
        const ids = listInteractionState.getLordIdSet(kind)
        if (ids.size)
          // without stored marks, a long list isn't searched
          for (const item of items) if (ids.has(this.listItemId(item))) this._setMark(item, kind, true)
      }

      if (items.length && isLoggedIn() && hasStateEndpoint)
        await this._fetchStates(items.slice(-MAX_REQUESTED_IDS))
    },

    async _fetchStates(items: ListItem[]): Promise<void> {
      const viewer = currentUserId()
      const ids = [...new Set(items.map(this.listItemId))].join(',')
      try {
        const { data } = await http.get<ServerStates>('/open/interaction/state', { ids }, { silent: true })
        // If another user has logged in during the request, the states belong to the previous one
        // and are dropped.
        if (viewer === currentUserId()) this._applyStates(items, data)
      } catch (error) {
        const { message } = error as Error
        hasStateEndpoint = !/接口不存在|404/.test(message)
        if (hasStateEndpoint) {
          logger.log('[listInteraction] 拉取互动状态失败（已保留本地回显，下次重试）：', message)
        } else {
          logger.log('[listInteraction] 后端无 /open/interaction/state，降级为仅本地记录回显')
        }
      }
    },

    _applyStates(items: ListItem[], states: ServerStates): void {
      for (const item of items)
        for (const kind of KINDS) {
          const id = this.listItemId(item)
          const active = states[id]?.[kind === 'like' ? 'liked' : 'collected']
          // A toggle 3 seconds ago, or one still being sent, wins over the reply; one 6 seconds
          // ago doesn't. Without this, a reply computed before the tap would undo the mark.
          if (active === undefined || hasToggledSince(kind, id, Date.now() - RECENT_TOGGLE_MS)) continue

          // Also stored, so that the next sync starts from the server's state. The count on the
          // card is left alone, as the reply has none.
          listInteractionState.setLordIdState(id, kind, active)
          this._setMark(item, kind, active)
        }
    },

    onListLike(item: ListItem, event?: Event): Promise<void> {
      return this._toggleInteraction(item, 'like', event)
    },

    onListCollect(item: ListItem, event?: Event): Promise<void> {
      return this._toggleInteraction(item, 'collect', event)
    },

    async _toggleInteraction(item: ListItem, kind: InteractionKind, event?: Event): Promise<void> {
      event?.stopPropagation() // otherwise the tap also opens the post
      const id = this.listItemId(item)
      const shown = this._markOf(item, kind)
      const mark = await (kind === 'like'
        ? toggleLike(id, shown)
        : toggleCollect(id, shown, this._typeidOf(item), { silent: true }))
      // An unchanged mark means that nothing was sent or that the request failed, and the card
      // stays as it is. Otherwise this also covers a card in no registered list; for the others it
      // repeats the values that the event has set, which are absolute and so don't count twice.
      if (mark.active !== shown.active) this._showMark(item, kind, mark)
    },

    _typeidOf(item: ListItem): number | undefined {
      const type = item[this.interactionKeys().typeid]
      // `Number('')` and `Number(null)` are 0, which would be sent as if it were a real type.
      return type == null || type === '' ? undefined : Number(type)
    },

    /** Handles a toggle on any page, including this one. */
    _onLordInteraction({ lordId, kind, active, count }: LordInteraction): void {
      for (const item of this._interactionLists.flat())
        if (this.listItemId(item) === lordId)
          this._showMark(item, kind, stateAfterToggle({ active, count }, this._markOf(item, kind)))
    },

    _markOf(item: ListItem, kind: InteractionKind): ShownMark {
      const { liked, collected } = this.interactionKeys()
      const active = Boolean(item[kind === 'like' ? liked : collected])
      return { active, count: this.listInteractionCount(item, kind) }
    },

    _showMark(item: ListItem, kind: InteractionKind, { active, count }: ShownMark): void {
      this._setMark(item, kind, active)
      this.setListInteractionCount(item, kind, count)
    },

    _setMark(item: ListItem, kind: InteractionKind, active: boolean): void {
      const { liked, collected } = this.interactionKeys()
      item[kind === 'like' ? liked : collected] = active
    },
  },
})
