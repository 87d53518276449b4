import { defineComponent } from 'vue'
import { getPlanList, type PlanGroup } from '@/api/mine'
import type { ListPage } from '@/components/list/pagedListMixin'
import { loadSecondary } from '@/utils/offline/loadSecondary'
import { loadTopBrowsedCategory } from './planTexts'

/** Loads the user's plans for a `PagedList`, and the category that the user views most. */
export const planListMixin = defineComponent({
  data() {
    return { followHint: '' }
  },

  created() {
    void loadSecondary(this, async () => {
      this.followHint = await loadTopBrowsedCategory()
    })
  },

  methods: {
    async loadPlans(page: number, size: number): Promise<ListPage<PlanGroup> | null> {
      const { code, data } = await getPlanList(page, size)
      if (code !== 0 || !data) return null
      const rows = data.list ?? []
      return { rows, hasMore: data.hasMore ?? rows.length >= size }
    },

    /** Publishers with a deleted account have no id, so their first exhibition identifies the group. */
    planKey: ({ userInfo, showList }: PlanGroup): string =>
      userInfo ? `user ${userInfo.userId}` : `exhibition ${showList[0]?.lordid}`,
  },
})
