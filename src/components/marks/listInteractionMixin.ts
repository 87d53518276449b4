import { defineComponent, toRaw } from 'vue'
import * as events from '@/platform/events'
import {
  listInteractionState,
  type InteractionKind,
  type LordInteraction,
} from '@/utils/listInteractionState'
import { logger } from '@/utils/logger'
import { ensureLogin } from '@/utils/login/loginGuard'
import { endWith } from '@/utils/page/endWith'
import { http } from '@/utils/request'
import { currentUserId, isLoggedIn } from '@/utils/login/session'

/** A card of a list. Which fields hold its marks and counts is the page's choice. */
export type ListItem = Record<string, any>

export interface InteractionKeys {
  id: string
  liked: string
  likeCount: string
  collected: string
  collectCount: string
  typeid: string
}

const KEYS: InteractionKeys = {
  id: 'id',
  liked: 'isLiked',
  likeCount: 'likeCount',
  collected: 'isCollected',
  collectCount: 'collectCount',
  typeid: 'typeid',
}

type ServerStates = Record<string, { liked?: boolean; collected?: boolean }>

const KINDS: InteractionKind[] = ['like', 'collect']
const KEPT_LISTS = 3
/** Of a long list its end is new. The ids of all its posts would no longer fit into an address. */
const MOST_ASKED = 200
const TOGGLE_HOLDS_MS = 5000

/** Shared by all pages: a post is toggled once at a time, wherever its card stands. */
const inFlight = new Set<string>()
const toggledAt = new Map<string, number>()
let serverKnowsStates = true

/** Likes and collects on the cards of a list, the same on every page of the stack. */
export const listInteractionMixin = defineComponent({
  data() {
    return {
      _interactionLists: [] as ListItem[][],
    }
  },

  created() {
    endWith(this, events.on('lord:interaction', this._onLordInteraction))
  },

  methods: {
    interactionKeys(): InteractionKeys {
      return KEYS
    },

    listItemId(item: ListItem | null | undefined): string {
      return String(item?.[this.interactionKeys().id] ?? '')
    },

    listInteractionCount(item: ListItem, kind: InteractionKind): number {
      const { likeCount, collectCount } = this.interactionKeys()
      return Number(item[kind === 'like' ? likeCount : collectCount]) || 0
    },

    setListInteractionCount(item: ListItem, kind: InteractionKind, value: number): void {
      const { likeCount, collectCount } = this.interactionKeys()
      item[kind === 'like' ? likeCount : collectCount] = Math.max(0, value)
    },

    /** Marks the cards as this device remembers them, then as the server does. Never rejects. */
    async syncListInteractionState(list: ListItem[]): Promise<void> {
      const others = this._interactionLists.filter((known) => toRaw(known) !== toRaw(list))
      if (!list.some(Boolean)) return

      this._interactionLists = [...others, list].slice(-KEPT_LISTS)
      const items = this._interactionLists.at(-1)!.filter((item) => this.listItemId(item)) // now reactive
      for (const kind of KINDS) {
        const ids = listInteractionState.getLordIdSet(kind)
        if (ids.size)
          // most often there is nothing to look for in a long list
          for (const item of items) if (ids.has(this.listItemId(item))) this._setMark(item, kind, true)
      }

      if (items.length && isLoggedIn() && serverKnowsStates)
        await this._askForStates(items.slice(-MOST_ASKED))
    },

    async _askForStates(items: ListItem[]): Promise<void> {
      const viewer = currentUserId()
      const ids = [...new Set(items.map(this.listItemId))].join(',')
      try {
        const { data } = await http.get<ServerStates>('/open/interaction/state', { ids }, { silent: true })
        if (viewer === currentUserId()) this._takeStates(items, data)
      } catch (error) {
        const { message } = error as Error
        serverKnowsStates = !/接口不存在|404/.test(message)
        if (serverKnowsStates) {
          logger.log('[listInteraction] 拉取互动状态失败（已保留本地回显，下次重试）：', message)
        } else {
          logger.log('[listInteraction] 后端无 /open/interaction/state，降级为仅本地记录回显')
        }
      }
    },

    _takeStates(items: ListItem[], states: ServerStates): void {
      for (const item of items)
        for (const kind of KINDS) {
          const id = this.listItemId(item)
          const active = states[id]?.[kind === 'like' ? 'liked' : 'collected']
          if (active === undefined || wasJustToggled(`${kind}:${id}`)) continue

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
      event?.stopPropagation() // the card below opens the post
      const id = this.listItemId(item)
      const key = `${kind}:${id}`
      if (!id || !ensureLogin() || inFlight.has(key)) return

      inFlight.add(key)
      const active = !this._hasMark(item, kind)
      try {
        await this._sendInteraction(item, kind, active)
        const count = Math.max(0, this.listInteractionCount(item, kind) + (active ? 1 : -1))
        this._setMark(item, kind, active)
        this.setListInteractionCount(item, kind, count)
        toggledAt.set(key, Date.now())
        listInteractionState.broadcastInteraction({ lordId: id, kind, active, count })
      } catch (error) {
        this._onToggleFailed(item, kind, (error as Error).message)
      } finally {
        inFlight.delete(key)
      }
    },

    _sendInteraction(item: ListItem, kind: InteractionKind, active: boolean): Promise<unknown> {
      const form = { lordid: this.listItemId(item), state: active ? 1 : 0 }
      if (kind === 'like') return http.post('/open/interaction/like', form)

      const type = item[this.interactionKeys().typeid]
      const typeid = type == null || type === '' ? undefined : Number(type)
      return http.post('/open/interaction/collect', { ...form, typeid }, { silent: true })
    },

    /** "Already liked" and "not liked" tell the true state. */
    _onToggleFailed(item: ListItem, kind: InteractionKind, message: string): void {
      if (kind === 'collect') return logger.log('[listInteraction] 收藏失败：', message)

      if (message.includes('已点赞')) this._setMark(item, kind, true)
      if (message.includes('未点赞')) this._setMark(item, kind, false)
      listInteractionState.setLordIdState(this.listItemId(item), kind, this._hasMark(item, kind))
    },

    /** A toggle on any page, this one included. */
    _onLordInteraction({ lordId, kind, active, count }: LordInteraction): void {
      for (const item of this._interactionLists.flat()) {
        if (this.listItemId(item) !== lordId) continue

        const step = this._hasMark(item, kind) === active ? 0 : active ? 1 : -1
        this._setMark(item, kind, active)
        this.setListInteractionCount(item, kind, count ?? this.listInteractionCount(item, kind) + step)
      }
    },

    _hasMark(item: ListItem, kind: InteractionKind): boolean {
      const { liked, collected } = this.interactionKeys()
      return Boolean(item[kind === 'like' ? liked : collected])
    },

    _setMark(item: ListItem, kind: InteractionKind, active: boolean): void {
      const { liked, collected } = this.interactionKeys()
      item[kind === 'like' ? liked : collected] = active
    },
  },
})

/** A state that the server sent before it heard of the tap must not undo it. */
function wasJustToggled(key: string): boolean {
  const isRecent = Date.now() - (toggledAt.get(key) ?? 0) < TOGGLE_HOLDS_MS
  if (!isRecent) toggledAt.delete(key)
  return isRecent
}
