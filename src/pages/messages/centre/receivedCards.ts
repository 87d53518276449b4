import { type CardExchangeRequest, chatApi } from '@/api/chat'
import type { Id } from '@/api/records'

/** A request that waits for the user's answer. */
export interface ReceivedCard {
  id: Id
  userxid: Id
  nickname: string
  avatar: string
  matchScore: number
  typeid: number
}

const OPEN = 0
/** Where the server has not compared the two. */
const MIDDLE_SCORE = 50

export async function loadOpenCards(): Promise<ReceivedCard[]> {
  return (await loadCardRequests()).filter(({ typeid }) => typeid === OPEN).map(toReceivedCard)
}

/** All requests that the user has got, whatever has become of them. */
export async function loadCardRequests(): Promise<CardExchangeRequest[]> {
  const { data } = await chatApi.getReceivedCards()
  const { list } = (data ?? {}) as { list?: CardExchangeRequest[] } // some servers wrap it
  return list ?? (Array.isArray(data) ? data : [])
}

const toReceivedCard = (card: CardExchangeRequest): ReceivedCard => ({
  id: card.id,
  userxid: card.userxid ?? '',
  nickname: card.userxname ?? '',
  avatar: card.avatar,
  matchScore: card.matchScore || MIDDLE_SCORE,
  typeid: card.typeid,
})
