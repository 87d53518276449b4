/*
 * Runs three searches for one keyword and merges them into a result that survives partial failure.
 * Each search settles on its own, failures are logged, and a failed one contributes an empty list.
 */
import { foldName } from '#shared/searchText'
import { chatApi, type GroupSearchHit, type ChatSearchHit } from '@/api/chat'
import type { User } from '@/api/records'
import { userApi } from '@/api/user'
import { logger } from '@/utils/logger'

/**
 * The user search is given no page size, so its hits are cut to this number afterwards.
 */
const MAX_CONTACTS = 20
const PAGE_SIZE = 30
/** The page shows one error for all searches. */
const SILENT = { silent: true }

export interface FoundContacts {
  contactList: User[]
  groupList: GroupSearchHit[]
  messageList: ChatSearchHit[]
}

/** Searches users, groups and messages in parallel. Rejects only if all three searches fail. */
export async function searchContacts(keyword: string): Promise<FoundContacts> {
  // The group search only counts as failed if its fallback fails too, because `catch` replaces the
  // first rejection.
  const searches = await Promise.allSettled([
    userApi.search(keyword, SILENT).then(({ data }) => data?.list ?? []),
    chatApi
      .searchGroups(keyword, 1, PAGE_SIZE)
      .then(({ data }) => data?.list ?? [])
      .catch(() => ownGroups(keyword)),
    chatApi.searchAllMessages(keyword, 1, PAGE_SIZE, SILENT).then(({ data }) => data?.list ?? []),
  ])
  const failures = searches.filter((search) => search.status === 'rejected')
  failures.forEach(({ reason }) => logger.warn('[搜索] 部分搜索失败:', reason))
  // Two failures still return the third list. With three, the caller gets the reason of the user
  // search, since `allSettled` keeps the order of the input.
  if (failures.length === searches.length) throw failures[0].reason

  const [contacts, groups, messages] = searches
  return {
    contactList: resultOf(contacts).slice(0, MAX_CONTACTS),
    groupList: resultOf(groups).slice(0, PAGE_SIZE),
    messageList: resultOf(messages),
  }
}

const resultOf = <Row>(search: PromiseSettledResult<Row[]>): Row[] =>
  search.status === 'fulfilled' ? search.value : []

/** The user's own groups, as a fallback. */
async function ownGroups(keyword: string): Promise<GroupSearchHit[]> {
  const { data } = await chatApi.getSessions(SILENT)
  const wanted = foldName(keyword)
  // Both sides are folded with `foldName`, so they are compared in the same form.
  return (data?.list ?? []).filter(({ type, name }) => type === 'group' && foldName(name).includes(wanted))
}
