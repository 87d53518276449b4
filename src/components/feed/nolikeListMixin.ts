import { defineComponent } from 'vue'
import * as events from '@/platform/events'
import { getNolikeIds, lordIdOf } from '@/utils/marks/nolike'
import { endWith } from '@/utils/page/endWith'

/** Takes posts that the user is not interested in out of the page's lists, now and whenever one is loaded. */
export const nolikeListMixin = defineComponent({
  created() {
    endWith(
      this,
      events.on('lord:nolike', ({ lordId }) => this.removeNolikeFromLists(lordId)),
    )
    for (const field of this._nolikeFields()) this.$watch(field, () => this.applyNolikeFilter(field))
  },

  methods: {
    /** The page's fields that hold posts. */
    getNolikeListKeys(): string[] {
      return ['postList', 'contentList']
    },

    removeNolikeFromLists(lordId: string | number): void {
      for (const field of this._nolikeFields()) this._removeFromList(field, new Set([String(lordId)]))
    },

    applyNolikeFilter(field: string): void {
      this._removeFromList(field, getNolikeIds())
    },

    _nolikeFields(): string[] {
      return this.getNolikeListKeys().filter((field) => field in this.$data)
    },

    _removeFromList(field: string, ids: Set<string>): void {
      const page = this as unknown as Record<string, unknown>
      const list = page[field]
      if (!Array.isArray(list) || !list.some((item) => ids.has(lordIdOf(item)))) return

      page[field] = list.filter((item) => !ids.has(lordIdOf(item)))
    },
  },
})
