/*
 * Lists, adds and deletes stickers, passing the result of `requireUser` to the service each time,
 * so that it knows whose stickers are meant.
 */
import type { Routes } from '../../context'
import { id, text } from '../../http/input'
import { perMinute } from '../../http/rateLimits'
import { requireUser } from '../../http/login'
import { idempotent } from '../../http/idempotency'
import { addSticker, stickerExists, listStickers, removeSticker } from '../../services/accounts/stickers'

/** "/open/mine/sticker": the user's own stickers for comments and chats. */
export const stickerRoutes: Routes = (app, context) => {
  app.get('/open/mine/sticker/list', (request) => listStickers(context, requireUser(request)))

  // `isStillValid` looks up the sticker id of an earlier reply, so that the id of a sticker
  // deleted since doesn't count as a valid answer.
  app.post('/open/mine/sticker/add', perMinute(30), (request) =>
    idempotent(
      context,
      request,
      () => addSticker(context, requireUser(request), text(request, 'url', 500), text(request, 'label', 20)),
      { isStillValid: (id) => stickerExists(context, id) },
    ),
  )
  app.post('/open/mine/sticker/delete', (request) =>
    removeSticker(context, requireUser(request), id(request, 'id')),
  )
}
