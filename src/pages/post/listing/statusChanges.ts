import type { ConfirmOptions } from '@/utils/form/confirmDialogMixin'
import type { ListingConfig } from './listingConfig'
import type { ListingTexts } from './texts'

/** Something that changes how a listing stands, from the question to what is said in the end. */
export interface StatusChange {
  question: ConfirmOptions
  loading: string
  run(id: number): Promise<unknown>
  done: string
}

/** What may be done with a listing besides saving it. */
export const statusChangesOf = (kind: ListingConfig, words: ListingTexts) => ({
  withdraw: {
    question: { content: '确定要撤回审核吗？撤回后可继续修改。', confirmText: '撤回' },
    loading: '处理中...',
    run: async (id: number) => kind.withdraw?.(id),
    done: '已撤回审核，可继续修改',
  },
  takeOffline: {
    question: { content: words.offlineQuestion, confirmText: '下架' },
    loading: '处理中...',
    run: (id: number) => kind.takeOffline(id),
    done: words.isOffline,
  },
  remove: {
    question: { content: words.deleteQuestion, confirmText: '删除', confirmColor: words.deleteColor },
    loading: words.deleting,
    run: (id: number) => kind.delete(id),
    done: '已删除',
  },
})
