/*
 * Checks which reviews a viewer gets, and the totals and averages sent with them. Reviews and
 * blocks are inserted directly, then the lists are loaded over HTTP as different users. Expected
 * ids run from the newest review to the oldest.
 */
import { expect, test } from 'vitest'
import { addComment, addContent, addMark } from '../../db/seed/insert'
import { KIND } from '../../services/content/kinds'
import { startServer } from '../../testing'

test('reviews can be filtered, while their statistics cover all of them', async () => {
  const { context, user } = await startServer()
  const [seller, guest, troll, hiding, me] = [user(), user(), user(), user(), user()]
  const add = (content_id: number, score: number, row = {}) =>
    addComment(context, { kind: 'review', content_id, user_id: guest.id, score, ...row })
  const tour = addContent(context, { kind: KIND.groupTour, user_id: seller.id })
  // The statistics for "me" rest on these four: (5 + 4 + 3 + 2) / 4 = 3.5. Scores 4 and 5 count as
  // recommended, 3 as yiban and 2 as not.
  const [good, withPicture, fair, bad] = [
    add(tour, 5),
    add(tour, 4, { imgs: '/static/img/empty.png' }),
    add(tour, 3),
    add(tour, 2),
  ]
  // A plain comment on the same tour, which must not count as a review.
  addComment(context, { content_id: tour, user_id: guest.id })
  add(tour, 2, { user_id: troll.id })
  addMark(context, me.id, 'block', troll.id)
  add(tour, 1, { user_id: hiding.id })
  // A block works in both directions for "me": the reviews of the blocked troll and of the user
  // who blocks "me" are left out of lists and statistics alike.
  for (const blocked of [me, seller]) addMark(context, hiding.id, 'block', blocked.id)

  const loadReviews = async (filter: string, more = {}) => {
    const { data } = await me.get('/open/durad/pro/reviews', { id: tour, filter, ...more })
    return { ...data, ids: data.list.map((review: { reviewid: number }) => review.reviewid) }
  }
  const all = { avgScore: 3.5, imgCount: 1, recommendCount: 2, yibanCount: 1, notCount: 1 }
  expect(await loadReviews('all')).toMatchObject({ ids: [bad, fair, withPicture, good], total: 4, ...all })
  expect(await loadReviews('img')).toMatchObject({ ids: [withPicture], total: 1, ...all })
  expect(await loadReviews('recommend')).toMatchObject({ ids: [withPicture, good], ...all })
  expect(await loadReviews('yiban')).toMatchObject({ ids: [fair] })
  expect(await loadReviews('not')).toMatchObject({ ids: [bad] })
  expect(await loadReviews('all', { page: 2, pageSize: 3 })).toMatchObject({ ids: [good], hasMore: false })
  // The seller sees all six, including the review by the user who has blocked them.
  expect((await seller.get('/open/durad/pro/reviews', { id: tour, filter: 'all' })).data.total).toBe(6)
})

test('reviews of hidden content are not listed', async () => {
  const { context, guest, user } = await startServer()
  const author = user()
  const secret = addContent(context, { kind: KIND.exhibition, user_id: author.id, power: 2 })
  addComment(context, { kind: 'review', content_id: secret, user_id: author.id, score: 5 })
  // The viewer gets an empty result, not an error, and the average is 0 although a review with
  // score 5 exists.
  const none = { list: [], total: 0, avgScore: 0, recommendCount: 0 }
  expect((await guest.get('/open/exhibition/reviews', { id: secret })).data).toMatchObject(none)
})
