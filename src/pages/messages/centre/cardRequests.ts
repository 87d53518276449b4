import { type CardExchangeRequest, chatApi } from '@/api/chat'
import { CARD_STATE } from '#shared/states'

/** Requests that wait for the user's answer. */
export async function loadPendingCardRequests(): Promise<CardExchangeRequest[]> {
  return (await loadCardRequests()).filter(({ typeid }) => typeid === CARD_STATE.open)
}

/** All requests that the user has got, whatever has become of them. */
export async function loadCardRequests(): Promise<CardExchangeRequest[]> {
  const { data } = await chatApi.getReceivedCards()
  const { list } = (data ?? {}) as { list?: CardExchangeRequest[] } // some servers wrap it
  return list ?? (Array.isArray(data) ? data : [])
}
