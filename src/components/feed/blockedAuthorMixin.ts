import { defineComponent } from 'vue'
import type { Id } from '@/api/records'
import type { pagedListMixin } from '@/components/list/pagedListMixin'
import * as events from '@/platform/events'
import { onUnmount } from '@/utils/page/onUnmount'

/** Lists use one of two fields for the author's id. */
interface AuthoredRow {
  addcode?: Id
  userId?: Id
}

/** When a user is blocked, removes their posts from the list. Needs `pagedListMixin`. */
export const blockedAuthorMixin = defineComponent({
  created() {
    onUnmount(
      this,
      events.on('bz:user-blocked', ({ userId }) => this._dropPostsOf(userId)),
    )
  },

  methods: {
    _dropPostsOf(userId: Id): void {
      const list = this as unknown as InstanceType<typeof pagedListMixin>
      const isByThem = ({ addcode, userId: author }: AuthoredRow) =>
        String(addcode || author) === String(userId)
      const rows = list.listLoader.rows() as AuthoredRow[]
      const ids = rows.filter(isByThem).map(list.listRowId)
      if (ids.length) list.removeListRows(...ids)
    },
  },
})
