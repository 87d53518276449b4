import { isReadOnlyAt, type ListingConfig, type Stage } from './listingConfig'

const defaultTexts = (word: string) => ({
  publicTip: `该${word}已上架，暂不可编辑。如需修改请先下架。`,
  reviewTip: `该${word}正在审核中，暂不可编辑。如需修改，请先撤回审核。`,
  offlineTip: '',
  /** Toast for a tap on a read-only field. */
  lockedToast: '',
  /** Asked before publishing, if not empty. */
  publishQuestion: '',
  publishConfirmText: '发布',
  publishing: '发布中...',
  publishFailure: '发布失败，请重试',
  previewToast: '',
  offlineQuestion: `确定要下架该${word}吗？`,
  /** What taking it offline means for those who have booked. */
  offlineEffect: '',
  offlineToast: '已下架，可继续修改',
  deleteQuestion: `确定要删除该${word}吗？删除后不可恢复。`,
  deleteColor: '#FF3B30',
  deleting: '删除中...',
})

export type ListingTexts = ReturnType<typeof defaultTexts>

export const listingTexts = ({ word, texts }: ListingConfig): ListingTexts => ({
  ...defaultTexts(word),
  ...texts,
})

/** Notice above the form about the listing's status. `remark` is the reason for a rejection. */
export function tipOf(stage: Stage, texts: ListingTexts, remark: string): string {
  if (stage === 'public') return texts.publicTip
  if (isReadOnlyAt(stage)) return texts.reviewTip
  if (stage === 'offline') return texts.offlineTip
  if (stage !== 'rejected') return ''
  return remark ? `审核未通过：${remark}` : '审核未通过，请修改后重新提交审核'
}
