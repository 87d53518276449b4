import { http } from '@/utils/request'
import type { Id } from './records'

/** What every post is sent with. What its kind has besides goes along. */
export interface PostSubmission {
  typeid: number
  /** 0 draft, 5 public */
  statusid: number
  /** 0 for a new one, which `clientId` then names. */
  lordid: Id
  clientId: string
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
  http.postJson<number>('/open/home/txtadd', post, { dedupe: true })

/** Whether what a new form has sent is out, though its reply got lost. */
export const isOut = async (clientId: string): Promise<boolean> =>
  (await http.get<boolean>('/open/home/sent', { clientId }, { silent: true })).data
