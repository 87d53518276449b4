import { http } from '@/utils/request'
import { postOnce } from '@/utils/request/idempotency'
import type { Id } from './records'

interface Danmaku {
  content: string
  /** Position in the video, in seconds. */
  time: number | string
}

const SEND_TIMEOUT_MS = 10_000

/** "/open/interaction/danmu": danmaku, comments that fly across a video. */
export const danmakuApi = {
  list: (lordid: Id) => http.get<Danmaku[]>('/open/interaction/danmu/list', { lordid }, { silent: true }),

  /** Idempotent: a retry counts as the same comment, although `time` has changed. */
  send: (lordid: Id, content: string, time: number) =>
    postOnce<null>(
      '/open/interaction/danmu/send',
      { lordid, content, time },
      { timeout: SEND_TIMEOUT_MS },
      { lordid, content },
    ),
}
