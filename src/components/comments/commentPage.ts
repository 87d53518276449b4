import type { ApiResponse } from '@/utils/request'
import { countOf } from '@/utils/text/counts'
import type { CommentRecord } from './commentItems'

export interface CommentRecords {
  records: CommentRecord[]
  /** Of the whole post, without answers. */
  count: number
  /** Answers of the whole post, where the server tells. */
  replyCount?: number
}

/** The comments of a list reply, under any of the names that servers have given them. */
export function readCommentPage(reply: ApiResponse): CommentRecords {
  const page = reply.data ?? reply
  return {
    records: page.pinglunlist ?? page.list ?? [],
    count: countOf(isGiven(page.pingluncount) ? page.pingluncount : page.total),
    replyCount: isGiven(page.childcount) ? countOf(page.childcount) : undefined,
  }
}

const isGiven = (value: unknown): boolean => value != null && value !== ''
