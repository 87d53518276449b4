import { http } from '@/utils/request'
import type { Id, Visibility } from './records'

/** Optimistic concurrency control: identifies a save and the earlier ones that it may replace. */
export interface SaveVersionFields {
  clientId: string
  /** `clientId`s of the saves that this one may replace, joined by ",". */
  over: string
  /** 1: the user knows that the entry is public. */
  knows: number
}

export interface PostOptionFields extends Visibility {
  /** Linked exhibition. */
  tiplordid: number | null
  locationName: string | null
  locationAdd: string | null
  locationLat: number | null
  locationLng: number | null
  allowdownload: number
  /** `whocanping` and `whocanzhuan`: one of `INTERACTION_RIGHT`. */
  whocanping: number
  whocanzhuan: number
}

/** Fields of all posts. Some kinds send more. */
interface PostSubmission extends SaveVersionFields, PostOptionFields {
  typeid: number
  /** 0 draft, 5 public */
  statusid: number
  /** 0 for a new one. */
  lordid: Id
  title: string
  /** HTML */
  content: string
  /** File keys joined by ";". */
  imgs: string
  /** City of publication. */
  location?: string
}

/** Resolves with the post's id. */
export const savePost = (post: PostSubmission) =>
  http.post<number>('/open/home/txtadd', post, { dedupe: true, contentType: 'json' })

/**
 * The saves that have reached the server, by `clientId`; false if the entry was deleted. Fails without a toast, since
 * forms can do without the reply.
 */
export async function findStoredSaves(clientIds: string[]): Promise<Record<string, boolean>> {
  const options = { silent: true, background: true }
  const { data } = await http.get<Record<string, boolean>>(
    '/open/home/saves',
    { names: clientIds.join() },
    options,
  )
  return data
}
