import { http } from '@/utils/request'
import { postOnce } from '@/utils/request/idempotency'
import type { Id } from './records'

interface Danmaku {
  content: string
  /** The second of the video at which it was written. */
  time: number | string
}

const SEND_TIMEOUT_MS = 10_000

/** "/open/interaction/danmu": what viewers write over a video. */
export const danmakuApi = {
  list: (lordid: Id) => http.get<Danmaku[]>('/open/interaction/danmu/list', { lordid }, { silent: true }),

  /** Sent again after a lost reply it is the same line, although the film has run on. */
  send: (lordid: Id, content: string, time: number) =>
    postOnce<null>(
      '/open/interaction/danmu/send',
      { lordid, content, time },
      { timeout: SEND_TIMEOUT_MS },
      { lordid, content },
    ),
}
