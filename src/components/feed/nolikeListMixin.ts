import { defineComponent } from 'vue'
import * as events from '@/platform/events'
import { getNolikeIds, lordIdOf } from '@/utils/marks/nolike'
import { onUnmount } from '@/utils/page/onUnmount'

/**
 * Removes a post from the page's lists when the user marks it as "not interested", or when it turns out to be
 * deleted. Marked posts are also removed whenever a list changes.
 */
export const nolikeListMixin = defineComponent({
  created() {
    for (const name of ['lord:nolike', 'lord:gone'])
      onUnmount(
        this,
        events.on(name, ({ lordId }) => this.removeNolikeFromLists(lordId)),
      )
    for (const field of this._nolikeFields()) this.$watch(field, () => this.applyNolikeFilter(field))
  },

  methods: {
    /** Names of the fields that may hold posts. A page can lack some of them. */
    getNolikeListKeys(): string[] {
      return ['postList', 'contentList']
    },

    removeNolikeFromLists(lordId: string | number): void {
      const id = String(lordId)
      const removed = this._nolikeFields().filter((field) => this._removeFromList(field, new Set([id])))
      // The later posts have moved up on the server, so `pagedListMixin` reloads the page with the gap.
      if (removed.length) (this as { removeListRows?(id: string): void }).removeListRows?.(id)
    },

    applyNolikeFilter(field: string): void {
      this._removeFromList(field, getNolikeIds())
    },

    _nolikeFields(): string[] {
      return this.getNolikeListKeys().filter((field) => field in this.$data)
    },

    /** Returns whether the list contained any of the ids. */
    _removeFromList(field: string, ids: Set<string>): boolean {
      const page = this as unknown as Record<string, unknown>
      const list = page[field]
      if (!Array.isArray(list) || !list.some((item) => ids.has(lordIdOf(item)))) return false

      page[field] = list.filter((item) => !ids.has(lordIdOf(item)))
      return true
    },
  },
})
