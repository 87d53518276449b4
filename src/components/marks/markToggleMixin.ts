import { defineComponent } from 'vue'
import type { Id } from '@/api/records'
import * as dialogs from '@/platform/dialogs'
import { type InteractionKind, listInteractionState } from '@/utils/listInteractionState'
import { ensureLogin } from '@/utils/login/loginGuard'
import { http } from '@/utils/request'
import { submitGuardMixin } from '@/utils/submitGuardMixin'

/** A like or collect of a content as its page shows it now. */
export interface ShownMark {
  lordId: Id
  active: boolean
  count: number
}

/**
 * The marks of a detail page: each needs a login, is sent once at a time and changes only when the server has
 * accepted it. Of a like or collect "lord:interaction" tells then, to this page as to every list.
 */
export const markToggleMixin = defineComponent({
  mixins: [submitGuardMixin],

  methods: {
    sendLike(mark: ShownMark): Promise<void> {
      return this._sendMark('like', mark, (form) => http.post('/open/interaction/like', form))
    },

    sendCollect(mark: ShownMark, typeid: number, options?: { silent: boolean }): Promise<void> {
      return this._sendMark('collect', mark, (form) =>
        http.post('/open/interaction/collect', { ...form, typeid }, options),
      )
    },

    /** Whether the user follows from now on; undefined for no change. */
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
    ): Promise<void> {
      if (!ensureLogin()) return

      await this.guardedSubmit(
        async () => {
          await send({ lordid: lordId, state: active ? 0 : 1 })
          const newCount = count + (active ? -1 : 1)
          listInteractionState.broadcastInteraction({ lordId, kind, active: !active, count: newCount })
        },
        { key: `interaction-${kind}` },
      )
    },
  },
})
