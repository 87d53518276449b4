/*
 * Turns requests about comments into calls of the content services. Reading works without a login
 * and passes the viewer on, so that the services can decide what that person sees; writing, liking
 * and deleting go through `requireUser` first. Only a new comment is checked here in detail,
 * before `idempotent` gets to run the write.
 */
import { textLength } from '#shared/characters'
import type { Routes } from '../../context'
import { id, ids, number, optionalId, rawText, text } from '../../http/input'
import { COMMENTS } from '../../http/rateLimits'
import { requireUser, viewerId } from '../../http/login'
import { idempotent } from '../../http/idempotency'
import { MAX_PAGE_SIZE, pagesFrom1 } from '../../http/paging'
import { fail } from '../../http/reply'
import { sentPictures } from '../../services/files/files'
import { listComments, olderAnswers } from '../../services/content/commentList'
import { addComment, deleteOwnComment, commentExists, likeComment } from '../../services/content/comments'
import { TEXT_LIMITS } from '#shared/textLimits'

const { text: MAX_CHARS, pictures: MAX_PICTURES } = TEXT_LIMITS.comment

/** "/open/interaction/review": comments on any content. */
export const commentRoutes: Routes = (app, context) => {
  app.get('/open/interaction/review/list', (request) =>
    listComments(
      context,
      viewerId(request),
      id(request, 'lordid'),
      pagesFrom1(request, 10, 'p'),
      optionalId(request, 'first'),
    ),
  )

  app.get('/open/interaction/review/replies', (request) =>
    olderAnswers(context, viewerId(request), id(request, 'before')),
  )

  // An older path without paging: returns a single, long page.
  app.get('/info/addreview_list', (request) =>
    listComments(context, viewerId(request), id(request, 'id'), { page: 1, size: MAX_PAGE_SIZE, offset: 0 }),
  )

  app.post('/open/interaction/review/add', COMMENTS, (request) => {
    const me = requireUser(request)
    const contentId = id(request, 'lordid')
    const body = rawText(request, 'content').trim()
    const imgs = sentPictures(context, rawText(request, 'images')).join(';')
    // Checked after trimming and after `sentPictures`, so spaces or a lone ';' do not pass as
    // content.
    if (!body && !imgs) fail(400, '请输入评论内容或添加图片')
    if (textLength(body) > MAX_CHARS) fail(400, `评论最多输入${MAX_CHARS}个字`)
    // An empty `imgs` splits into one empty item, so a comment without pictures counts as 1 here.
    if (imgs.split(';').length > MAX_PICTURES) fail(400, `最多${MAX_PICTURES}张图片`)

    // Wrapped in a function so that `idempotent` decides whether it runs. A repeated request then
    // need not add a second comment.
    const write = () => ({
      id: addComment(context, me, {
        contentId,
        body,
        imgs,
        city: text(request, 'location', 30),
        parentId: optionalId(request, 'parentid'),
        replyTo: optionalId(request, 'replytoid'),
        mentioned: ids(request, 'atuserids'),
      }),
    })
    return idempotent(context, request, write, { isStillValid: ({ id }) => commentExists(context, id) })
  })

  // Without `action` the request is a like, since the default is 1; other numbers, such as 0, take
  // the like back.
  app.post('/open/interaction/review/like', (request) =>
    likeComment(context, requireUser(request), id(request, 'reviewid'), number(request, 'action', 1) === 1),
  )

  app.post('/open/interaction/review/delete', (request) =>
    deleteOwnComment(context, requireUser(request), id(request, 'reviewid')),
  )
}
