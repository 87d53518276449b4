import { type CardExchangeRequest, chatApi } from '@/api/chat'
import { CARD_STATE } from '#shared/states'

/** Received card requests that the user hasn't answered. */
export async function loadPendingCardRequests(): Promise<CardExchangeRequest[]> {
  return (await loadCardRequests()).filter(({ typeid }) => typeid === CARD_STATE.open)
}

/** All received card requests, answered or not. */
export async function loadCardRequests(): Promise<CardExchangeRequest[]> {
  const { data } = await chatApi.getReceivedCards()
  const { list } = (data ?? {}) as { list?: CardExchangeRequest[] } // some servers wrap the list
  return list ?? (Array.isArray(data) ? data : [])
}
