import { isLockedAt, type ListingConfig, type Stage } from './listingConfig'

const defaultTexts = (word: string) => ({
  publicTip: `该${word}已上架，暂不可编辑。如需修改请先下架。`,
  reviewTip: `该${word}正在审核中，暂不可编辑。如需修改，请先撤回审核。`,
  offlineTip: '',
  /** Answers a tap on what can't be changed. */
  lockedAnswer: '',
  /** Without it, nobody is asked. */
  publishQuestion: '',
  publishAnswer: '发布',
  publishing: '发布中...',
  publishFailure: '发布失败，请重试',
  /** Said as the preview opens. */
  previewing: '',
  offlineQuestion: `确定要下架该${word}吗？`,
  isOffline: '已下架，可继续修改',
  deleteQuestion: `确定要删除该${word}吗？删除后不可恢复。`,
  deleteColor: '#FF3B30',
  deleting: '删除中...',
})

/** What the form of a listing says. */
export type ListingTexts = ReturnType<typeof defaultTexts>

export const listingTexts = ({ word, words }: ListingConfig): ListingTexts => ({
  ...defaultTexts(word),
  ...words,
})

/** How a listing stands, and what may be done about it. `remark` is why a review has refused it. */
export function tipOf(stage: Stage, words: ListingTexts, remark: string): string {
  if (stage === 'public') return words.publicTip
  if (isLockedAt(stage)) return words.reviewTip
  if (stage === 'offline') return words.offlineTip
  if (stage !== 'rejected') return ''
  return remark ? `审核未通过：${remark}` : '审核未通过，请修改后重新提交审核'
}
