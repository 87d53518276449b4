import type { PagePath } from '@/platform/navigation'
import type { ListingTexts } from './texts'

/** How something stands that somebody offers. */
export type Stage = 'draft' | 'inReview' | 'public' | 'rejected' | 'offline' | 'offlineInReview'

/** As it stands, it can be looked at, not changed. */
export const isLockedAt = (stage: Stage): boolean =>
  stage === 'inReview' || stage === 'public' || stage === 'offlineInReview'

/** One kind of thing that people offer. */
export interface ListingConfig {
  /** Names its unfinished form on the device. */
  key: string
  /** What it is, such as "活动". */
  word: string
  /** Where one looks at it. */
  page: PagePath
  /** By the numbers of its server. */
  stages: Record<number, Stage>
  takeOffline(id: number): Promise<unknown>
  delete(id: number): Promise<unknown>
  /** Takes it back from its review, where it has one. */
  withdraw?(id: number): Promise<unknown>
  /** What is said in other words than usual. */
  texts?: Partial<ListingTexts>
}
