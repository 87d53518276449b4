/*
 * Builds the shared part of a filter component from its section and a loader. `loadTree` fills the
 * tree and sets the flags that `sheet` hands to the view, and `confirmChoice` stores the result in
 * the shared filter state. Within the mixin only a retry calls `loadTree`, so the first load has
 * to be started from outside.
 */
import { defineComponent } from 'vue'
import type { ChoiceNode } from '@/api/exhibitionLists'
import { logger } from '@/utils/logger'
import type { ApiResponse } from '@/utils/request'
import {
  FILTER_SECTION_TITLES,
  type FilterSection,
  type ZhanFilterState,
  zhanFilterState,
} from './filterState'

/** Filter with a tree of choices, shown in a `CascaderLevel`. The tree is loaded only once, unless that fails. */
export const choiceTreeMixin = (section: FilterSection, load: () => Promise<ApiResponse<ChoiceNode[]>>) =>
  defineComponent({
    props: {
      visible: Boolean,
    },

    emits: {
      close: () => true,
      confirm: () => true,
    },

    data() {
      return {
        tree: [] as ChoiceNode[],
        treeLoading: false,
        treeFailed: false,
      }
    },

    computed: {
      /** Props and listeners of `CascaderLevel` that all trees share. */
      sheet() {
        return {
          visible: this.visible,
          title: FILTER_SECTION_TITLES[section],
          loading: this.treeLoading,
          failed: this.treeFailed,
          onClose: () => this.$emit('close'),
          onRetry: () => void this.loadTree(),
        }
      },
    },

    methods: {
      confirmChoice(choice: ZhanFilterState[FilterSection]): void {
        // Replaces this section and leaves the others as they are. The state changes before the
        // event goes out, so a listener that builds its query at once already sees the new choice.
        Object.assign(zhanFilterState, { [section]: choice })
        this.$emit('confirm')
      },

      async loadTree(): Promise<void> {
        // Repeated calls send no second request while one is running or once there are choices. An
        // empty reply doesn't count as loaded: the next call asks again.
        if (this.tree.length || this.treeLoading) return

        this.treeLoading = true
        this.treeFailed = false
        try {
          this.tree = (await load()).data ?? []
        } catch (error) {
          logger.error('[durad] 加载筛选项失败', error)
          this.treeFailed = true
        }
        // Also reached after a failure, since the `catch` doesn't rethrow. If the flag stayed set,
        // the check at the top would block every retry.
        this.treeLoading = false
      },
    },
  })
