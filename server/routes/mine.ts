/*
 * Registers the routes with which signed-in users read their own record and profile, keep stickers
 * and report something. The handlers take the user id from requireUser rather than from a
 * parameter, so the SQL here touches rows of the caller. Sticker pictures are stored as keys:
 * mediaKey makes one when a sticker is added, and mediaUrl turns it into an address when the list
 * is read.
 */
import type { Routes } from '../context'
import { id, text } from '../http/input'
import { requireUser } from '../http/login'
import { mediaKey, mediaUrl } from '../http/media'
import { fail } from '../http/reply'
import { ownProfile } from '../services/accounts/profiles'
import { ownRecord } from '../services/accounts/users'

/** "/open/mine": the signed-in user's own area. */
export const mineRoutes: Routes = (app, context) => {
  const { db, now } = context

  app.get('/open/mine/userinfo', (request) => ownRecord(context, requireUser(request)))
  app.get('/open/mine/profile', (request) => ownProfile(context, requireUser(request)))

  app.get('/open/mine/sticker/list', (request) =>
    db
      .all<{ id: number; url: string; label: string }>(
        'SELECT id, url, label FROM stickers WHERE user_id = ? ORDER BY id DESC',
        requireUser(request),
      )
      .map((sticker) => ({ ...sticker, url: mediaUrl(sticker.url) })),
  )

  app.post('/open/mine/sticker/add', (request) => {
    const user_id = requireUser(request)
    const url = mediaKey(text(request, 'url', 500)) || fail(400, '图片不存在')
    return db.insert('stickers', { user_id, url, label: text(request, 'label', 20) })
  })

  app.post('/open/mine/sticker/delete', (request) => {
    const me = requireUser(request)
    // Someone else's sticker matches no row because of the user_id condition, so it gets the same
    // 404 as a missing one.
    if (!db.run('DELETE FROM stickers WHERE id = ? AND user_id = ?', id(request, 'id'), me))
      fail(404, '表情不存在或已删除')
  })

  app.post('/open/mine/report', (request) => {
    db.insert('reports', {
      user_id: requireUser(request),
      type: text(request, 'type', 20) || fail(400, '参数错误'),
      target_id: id(request, 'targetId'),
      reason: text(request, 'reason', 50) || fail(400, '请选择举报原因'),
      info: text(request, 'description', 500),
      created_at: now(),
    })
  })
}
