/*
 * Records what users do with content and with each other, mostly as marks: one row ties a user, a
 * kind and a target. Likes, collections and "go" are switched to the state the app sends, while
 * views and shares also add an event for the owner of the content. The state endpoint reads the
 * marks back for a list of ids.
 */
import type { Routes } from '../context'
import { flag, id, ids } from '../http/input'
import { requireUser, viewer } from '../http/login'
import { replyWith } from '../http/reply'
import { countMarks, visibleContent } from '../services/content/content'
import { addEvent, follow, setMark, toggleMark, unfollow } from '../services/content/marks'

/** "/open/interaction": what users do with content and with each other. */
export const interactionRoutes: Routes = (app, context) => {
  const { db, now } = context

  app.post('/open/interaction/like', (request) => {
    toggleMark(context, requireUser(request), 'like', id(request, 'lordid'), flag(request, 'state'))
  })

  app.post('/open/interaction/collect', (request) => {
    const on = flag(request, 'state')
    toggleMark(context, requireUser(request), 'collect', id(request, 'lordid'), on)
    return replyWith({ msg: on ? '收藏成功' : '已取消收藏' })
  })

  app.post('/open/interaction/go', (request) => {
    const exhibition = id(request, 'lordid')
    toggleMark(context, requireUser(request), 'go', exhibition, flag(request, 'state'))
    // Counted after the switch, so the number already includes the user's own choice.
    return { goend: countMarks(db, 'go', exhibition) }
  })

  app.post('/open/interaction/nolike', (request) => {
    const me = requireUser(request)
    setMark(context, me, 'nolike', visibleContent(context, id(request, 'lordid'), me).id)
  })

  app.post('/open/interaction/view/add', (request) => {
    const me = requireUser(request)
    const content = visibleContent(context, id(request, 'lordid'), me)
    // The mark, its time and the event are stored together or not at all.
    db.transaction(() => {
      setMark(context, me, 'view', content.id)
      // Sets the time even if the mark is from an earlier view, so it tells when the user last
      // looked.
      db.run(
        "UPDATE marks SET at = ? WHERE user_id = ? AND kind = 'view' AND target_id = ?",
        now(),
        me,
        content.id,
      )
      addEvent(context, { kind: 'view', user_id: me, owner_id: content.user_id, content_id: content.id })
    })
  })

  app.post('/open/interaction/share', (request) => {
    // Guests can share too: their event is stored with null as the user.
    const me = viewer(request)
    const content = visibleContent(context, id(request, 'lordid'), me)
    addEvent(context, {
      kind: 'share',
      user_id: me || null,
      owner_id: content.user_id,
      content_id: content.id,
    })
  })

  app.get('/open/interaction/state', (request) => {
    const me = requireUser(request)
    const asked = ids(request, 'ids')
    // The ids travel as one JSON parameter, so the statement is the same for a list of any length,
    // and an empty list finds nothing.
    const marks = db.all<{ kind: string; target_id: number }>(
      `SELECT kind, target_id FROM marks
       WHERE user_id = ? AND kind IN('like', 'collect') AND target_id IN (SELECT value FROM json_each(?))`,
      me,
      JSON.stringify(asked),
    )
    const has = (kind: string, target: number) =>
      marks.some((mark) => mark.kind === kind && mark.target_id === target)
    // Every id asked for gets an entry, marked or not. For [3, 5] with only a like on 5, 3 has
    // false twice and 5 has liked true and collected false.
    return Object.fromEntries(
      asked.map((item) => [item, { liked: has('like', item), collected: has('collect', item) }]),
    )
  })

  app.post('/open/interaction/follow/add', (request) =>
    follow(context, requireUser(request), id(request, 'usero')),
  )
  app.post('/open/interaction/follow/cancel', (request) =>
    unfollow(context, requireUser(request), id(request, 'usero')),
  )
}
