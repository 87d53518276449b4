import type { ApiResponse } from '@/utils/request'
import { countOf } from '@/utils/text/counts'
import type { CommentRecord } from './commentItems'

export interface ParsedCommentPage {
  records: CommentRecord[]
  /** Number of comments on the post, without replies. */
  count: number
  /** Number of replies on the post, if the server counts them. */
  replyCount?: number
}

/** Reads a page of comments from the server's reply, whose field names depend on the endpoint. */
export function parseCommentPage(reply: ApiResponse): ParsedCommentPage {
  const page = reply.data ?? reply
  return {
    records: page.pinglunlist ?? page.list ?? [],
    count: countOf(isGiven(page.pingluncount) ? page.pingluncount : page.total),
    replyCount: isGiven(page.childcount) ? countOf(page.childcount) : undefined,
  }
}

const isGiven = (value: unknown): boolean => value != null && value !== ''
