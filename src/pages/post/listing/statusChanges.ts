/*
 * Pairs each status change of a listing with its question and texts, so that the form can run them
 * all through one confirm dialog.
 */
import type { ConfirmOptions } from '@/utils/form/confirmDialogMixin'
import type { ListingConfig } from './listingConfig'
import type { ListingTexts } from './texts'

/** A status change with its confirm dialog and texts. */
export interface StatusChange {
  /**
   * Its `confirmText` also begins the failure toast, as in "下架失败，请重试".
   */
  question: ConfirmOptions
  loading: string
  /**
   * A rejection skips the success toast.
   */
  run(id: number): Promise<unknown>
  successToast: string
}

/** Status changes besides saving and publishing. */
export const statusChangesOf = (config: ListingConfig, texts: ListingTexts) => ({
  withdraw: {
    question: { content: '确定要撤回审核吗？撤回后可继续修改。', confirmText: '撤回' },
    loading: '处理中...',
    // `withdraw` is optional in the config; `async` yields a promise either way.
    run: async (id: number) => config.withdraw?.(id),
    successToast: '已撤回审核，可继续修改',
  },
  takeOffline: {
    question: { content: texts.offlineQuestion, confirmText: '下架' },
    loading: '处理中...',
    run: (id: number) => config.takeOffline(id),
    successToast: texts.offlineToast,
  },
  remove: {
    question: { content: texts.deleteQuestion, confirmText: '删除', confirmColor: texts.deleteColor },
    loading: texts.deleting,
    run: (id: number) => config.delete(id),
    successToast: '已删除',
  },
})
