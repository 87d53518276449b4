import * as events from '@/platform/events'
import { createIdSet } from './idSet'

export type InteractionKind = 'like' | 'collect'

/** Payload of the event "lord:interaction". A "lord" is any content, such as a post. */
export interface LordInteraction {
  lordId: string
  kind: InteractionKind
  active: boolean
  count?: number
}

interface InteractionChange {
  lordId?: string | number
  lordid?: string | number
  kind: InteractionKind
  active: boolean
  /** New number of likes or favourites of the content. */
  count?: number
}

const TAG = '[listInteractionState]'
const liked = createIdSet('liked_lord_ids', 1000, TAG)
const collected = createIdSet('collected_lord_ids', 1000, TAG)

function idsOf(kind: InteractionKind) {
  return kind === 'collect' ? collected : liked
}

function getLordIdSet(kind: InteractionKind): Set<string> {
  return idsOf(kind).all()
}

/** Stores whether the user has liked or favourited the content. */
function setLordIdState(
  lordId: string | number | null | undefined,
  kind: InteractionKind,
  active: boolean,
): void {
  const id = String(lordId ?? '')
  const ids = idsOf(kind)
  if (!id || ids.all().has(id) === active) return

  if (active) ids.add(id)
  else ids.delete(id)
}

/** Stores a changed like or favourite, and updates all open pages that show the content. */
function broadcastInteraction({ lordId, lordid, kind, active, count }: InteractionChange): void {
  const id = String(lordId ?? lordid ?? '')
  if (!id) return

  setLordIdState(id, kind, active)
  const change: LordInteraction = { lordId: id, kind, active, count }
  events.emit('lord:interaction', change)
}

function clear(): void {
  liked.clear()
  collected.clear()
}

/** The user's likes and favourites that this device knows: lists show them before the server replies. */
export const listInteractionState = { getLordIdSet, setLordIdState, broadcastInteraction, clear }
