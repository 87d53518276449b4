import { defineComponent } from 'vue'
import type { Id } from '@/api/records'
import * as dialogs from '@/platform/dialogs'
import { type InteractionKind, listInteractionState } from './listInteractionState'
import { ensureLogin } from './loginGuard'
import { http } from './request'
import { submitGuardMixin } from './submitGuardMixin'

/** A like or collect of a content as its page shows it now. */
export interface ShownMark {
  lordId: Id
  active: boolean
  count: number
}

/**
 * The marks of a detail page: each needs a login, is sent once at a time and changes only when the server has
 * accepted it. The methods resolve with what the page shows from now on, or with undefined for no change.
 */
export const markToggleMixin = defineComponent({
  mixins: [submitGuardMixin],

  methods: {
    sendLike(mark: ShownMark): Promise<ShownMark | undefined> {
      return this._sendMark('like', mark, (form) => http.post('/open/interaction/like', form))
    },

    sendCollect(
      mark: ShownMark,
      typeid: number,
      options?: { silent: boolean },
    ): Promise<ShownMark | undefined> {
      return this._sendMark('collect', mark, (form) =>
        http.post('/open/interaction/collect', { ...form, typeid }, options),
      )
    },

    async sendFollow(userId: Id, follows: boolean): Promise<boolean | undefined> {
      if (!ensureLogin()) return

      return this.guardedSubmit(
        async () => {
          await http.post(`/open/interaction/follow/${follows ? 'cancel' : 'add'}`, { usero: userId })
          dialogs.toast(follows ? '已取消关注' : '关注成功')
          return !follows
        },
        { key: 'interaction-follow' },
      )
    },

    async _sendMark(
      kind: InteractionKind,
      { lordId, active, count }: ShownMark,
      send: (form: { lordid: Id; state: 0 | 1 }) => Promise<unknown>,
    ): Promise<ShownMark | undefined> {
      if (!ensureLogin()) return

      return this.guardedSubmit(
        async () => {
          await send({ lordid: lordId, state: active ? 0 : 1 })
          const mark = { lordId, active: !active, count: count + (active ? -1 : 1) }
          listInteractionState.broadcastInteraction({ ...mark, kind })
          return mark
        },
        { key: `interaction-${kind}` },
      )
    },
  },
})
