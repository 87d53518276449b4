import { http } from '@/utils/request'
import type { Id, Visibility } from './records'

/** By which the server takes a save once, and knows what it may write over. */
export interface SaveVersionFields {
  clientId: string
  /** Of the saves that this one may replace, joined by ",". */
  over: string
  /** 1: the user was told that the entry is public. */
  knows: number
}

/** What its author chooses for a post besides its text and pictures. */
export interface PostOptionFields extends Visibility {
  /** The exhibition that it belongs to. */
  tiplordid: number | null
  locationName: string | null
  locationAdd: string | null
  locationLat: number | null
  locationLng: number | null
  allowdownload: number
  /** One of `OPEN_TO`, like the next. */
  whocanping: number
  whocanzhuan: number
}

/** What every post is sent with. What its kind has besides goes along. */
interface PostSubmission extends SaveVersionFields, PostOptionFields {
  typeid: number
  /** 0 draft, 5 public */
  statusid: number
  /** 0 for a new one. */
  lordid: Id
  title: string
  /** HTML */
  content: string
  /** Keys joined by ";". */
  imgs: string
  /** The city it is published in. */
  location?: string
}

/** Answers the id of the post. */
export const savePost = (post: PostSubmission) =>
  http.post<number>('/open/home/txtadd', post, { dedupe: true, contentType: 'json' })

/** Which of these saves have arrived, by name: true while their entry is still there. A form does without an answer. */
export async function findStoredSaves(names: string[]): Promise<Record<string, boolean>> {
  const options = { silent: true, background: true }
  const { data } = await http.get<Record<string, boolean>>(
    '/open/home/saves',
    { names: names.join() },
    options,
  )
  return data
}
