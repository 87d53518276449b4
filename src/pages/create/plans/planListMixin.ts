import { defineComponent } from 'vue'
import { getPlanList, type PlanGroup } from '@/api/mine'
import type { ListPage } from '@/components/list/pagedListMixin'
import { loadSecondary } from '@/utils/offline/loadSecondary'
import { loadTopBrowsedCategory } from './planTexts'

/** The plans of the signed-in user by their publishers, for a `PagedList`, and what the user looks at most. */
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

    /** Of a publisher who is gone nothing else is known. */
    planKey: ({ userInfo, showList }: PlanGroup): string =>
      userInfo ? `user ${userInfo.userId}` : `exhibition ${showList[0]?.lordid}`,
  },
})
