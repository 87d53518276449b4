import type { ComponentPublicInstance } from 'vue'
import * as events from '@/platform/events'
import type { LordInteraction } from '@/utils/marks/listInteractionState'
import { onUnmount } from '@/utils/page/onUnmount'
import type { ExhibitionCard } from './exhibitionCard'

/** Updates the follower counts of a list when the user taps "加入计划" on an exhibition's page. */
export function syncFollowerCounts(
  list: Pick<ComponentPublicInstance, '$'>,
  cards: () => ExhibitionCard[],
): void {
  const update = ({ lordId, kind, count }: LordInteraction): void => {
    if (kind !== 'collect' || count === undefined) return
    for (const card of cards()) if (String(card.id) === lordId) card.followCount = count
  }
  onUnmount(list, events.on('lord:interaction', update))
}
