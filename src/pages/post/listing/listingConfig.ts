import type { PagePath } from '@/platform/navigation'
import type { ListingTexts } from './texts'

/** Status of a listing. A listing is what a user offers, such as an activity, a tour or an exhibition. */
export type Stage = 'draft' | 'inReview' | 'public' | 'rejected' | 'offline' | 'offlineInReview'

/** Whether a listing is read-only: while it is public or in review. */
export const isReadOnlyAt = (stage: Stage): boolean =>
  stage === 'inReview' || stage === 'public' || stage === 'offlineInReview'

/** Settings for one kind of listing. */
export interface ListingConfig {
  /** Identifies the local drafts of this kind. */
  key: string
  /** Noun for the listing in the app's texts, such as "活动". */
  word: string
  /** Detail page of a listing. */
  page: PagePath
  /** The stage for each status number of the server. */
  stages: Record<number, Stage>
  takeOffline(id: number): Promise<unknown>
  delete(id: number): Promise<unknown>
  /** Withdraws a listing from review. Missing if the kind is published without one. */
  withdraw?(id: number): Promise<unknown>
  /** Texts that differ from the defaults. */
  texts?: Partial<ListingTexts>
}
