/*
 * Lists the danmaku of a video for anyone, and lets signed-in users send them. The text is trimmed
 * and checked here, while `addDanmaku` gets the content id unchecked and has to refuse unsuitable
 * content itself.
 */
import { textLength } from '#shared/characters'
import type { Routes } from '../../context'
import { id, number, rawText } from '../../http/input'
import { COMMENTS } from '../../http/rateLimits'
import { requireUser, viewerId } from '../../http/login'
import { idempotent } from '../../http/idempotency'
import { fail } from '../../http/reply'
import { addDanmaku, listDanmaku } from '../../services/content/danmaku'

const MAX_CHARS = 200

/** "/open/interaction/danmu": danmaku, comments that fly across a video at a certain moment. */
export const danmakuRoutes: Routes = (app, context) => {
  app.get('/open/interaction/danmu/list', (request) =>
    listDanmaku(context, viewerId(request), id(request, 'lordid')),
  )

  app.post('/open/interaction/danmu/send', COMMENTS, (request) => {
    const me = requireUser(request)
    const contentId = id(request, 'lordid')
    const content = rawText(request, 'content').trim()
    if (!content) fail(400, '请输入弹幕内容')
    if (textLength(content) > MAX_CHARS) fail(400, `弹幕最多输入${MAX_CHARS}个字`)

    // A negative time becomes 0, so -1 lands at the start of the video. There is no upper bound
    // here.
    const time = Math.max(0, number(request, 'time'))
    return idempotent(context, request, () => addDanmaku(context, me, contentId, { content, time }))
  })
}
