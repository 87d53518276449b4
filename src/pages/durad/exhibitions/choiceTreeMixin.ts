import { defineComponent } from 'vue'
import type { ChoiceNode } from '@/api/exhibitionLists'
import { logger } from '@/utils/logger'
import type { ApiResponse } from '@/utils/request'

/** A tree from which a filter chooses. It is loaded once; after a failure the next opening asks again. */
export const choiceTreeMixin = (load: () => Promise<ApiResponse<ChoiceNode[]>>) =>
  defineComponent({
    data() {
      return {
        tree: [] as ChoiceNode[],
        treeLoading: false,
        treeFailed: false,
      }
    },

    methods: {
      async loadTree(): Promise<void> {
        if (this.tree.length || this.treeLoading) return

        this.treeLoading = true
        this.treeFailed = false
        try {
          this.tree = (await load()).data ?? []
        } catch (error) {
          logger.error('[durad] 加载筛选项失败', error)
          this.treeFailed = true
        }
        this.treeLoading = false
      },
    },
  })
