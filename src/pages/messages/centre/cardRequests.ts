import { type CardExchangeRequest, chatApi } from '@/api/chat'
import type { ListPage } from '@/components/list/pagedListMixin'
import type { ApiResponse } from '@/utils/request'
import { CARD_STATE } from '#shared/states'

const PAGE_SIZE = 50

/** Received card requests that the user hasn't answered. */
export async function loadPendingCardRequests(): Promise<CardExchangeRequest[]> {
  return listOf(await chatApi.getReceivedCards()).filter(({ typeid }) => typeid === CARD_STATE.open)
}

/** A page of the received card requests, answered or not. */
export async function loadCardRequests(page: number): Promise<ListPage<CardExchangeRequest>> {
  const rows = listOf(await chatApi.getReceivedCards({ page, pageSize: PAGE_SIZE }))
  return { rows, hasMore: rows.length === PAGE_SIZE }
}

function listOf({ data }: ApiResponse<CardExchangeRequest[]>): CardExchangeRequest[] {
  const { list } = (data ?? {}) as { list?: CardExchangeRequest[] } // some servers wrap the list
  return list ?? (Array.isArray(data) ? data : [])
}
