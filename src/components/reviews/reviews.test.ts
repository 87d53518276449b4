/*
 * Follows product reviews from request to screen: the query that is sent, the display values made
 * from raw counts, scores and records, and the behaviour of the two components. The request tests
 * read the calls that `fakeServer` collects in `seen`, the formatting tests call plain functions,
 * and the component tests look at rendered text and emitted events.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { expect, test } from 'vitest'
import { fakeServer, deferredReply, type FakeReply, ok, refused } from '@/testing/fakeServer'
import { fetchReviewPage } from './fetchReviewPage'
import ItemReviews from './ItemReviews.vue'
import {
  countText,
  type ProductReview,
  reviewItem,
  reviewTabs,
  scoreText,
  starCount,
  starOf,
} from './reviewItems'
import ReviewPopup from './ReviewPopup.vue'

// Defaults are page 1, size 10 and filter `all`. A size of 50 is cut to 20, `image` travels as
// `img`, and an unknown filter such as `best` falls back to `all`.
test.each([
  { options: {}, sent: { page: '1', pageSize: '10', filter: 'all' } },
  { options: { page: 3, pageSize: 50, filter: 'image' }, sent: { page: '3', pageSize: '20', filter: 'img' } },
  { options: { filter: 'best' }, sent: { page: '1', pageSize: '10', filter: 'all' } },
])('the options $options are sent as $sent', async ({ options, sent }) => {
  const seen = fakeServer(() => ok({}))
  await fetchReviewPage('visa', 7, options as object)
  expect(seen[0]).toMatchObject({ path: '/open/visa/reviews', query: { id: '7', ...sent } })
})

// With 10 reviews a page, page 3 reaches the end of 25, while page 2 stops at 20. Without a total,
// even a page of 2 rows counts as having more.
test.each([
  { page: 3, rows: 5, total: 25, hasMore: false },
  { page: 2, rows: 10, total: 25, hasMore: true },
  { page: 1, rows: 2, total: undefined, hasMore: true },
])('page $page with $rows of $total reviews has more: $hasMore', async ({ page, rows, total, hasMore }) => {
  fakeServer(() => ok({ list: Array(rows).fill({}), total, notCount: null }))
  const counts = { image: 0, good: 0, normal: 0, bad: 0 }
  expect(await fetchReviewPage('group', 7, { page })).toMatchObject({ hasMore, counts, avgScore: '' })
})

test('an unknown kind and a missing id are rejected without a request', async () => {
  const seen = fakeServer(() => ok())
  await expect(fetchReviewPage('hotel' as 'visa', 7)).rejects.toThrow('[review] 未知的评价类型: hotel')
  await expect(fetchReviewPage('visa', '')).rejects.toThrow('[review] 缺少内容 id')
  expect(seen).toEqual([])
})

// Scores come on two scales: 4.3 is doubled to 8.6, whereas 5.4 is already out of ten. Stars are
// half the shown number, rounded, so 5.4 gives 2.7 and then 3. At 0.4 the star functions differ:
// `starOf` rounds to 0, but `starCount` keeps 1.
test.each([
  { score: 4.3, text: '8.6', stars: 4, header: 4 },
  { score: '8.6', text: '8.6', stars: 4, header: 4 },
  { score: 2.5, text: '5.0', stars: 3, header: 3 },
  { score: 5.4, text: '5.4', stars: 3, header: 3 },
  { score: 9.9, text: '9.9', stars: 5, header: 5 },
  { score: 0.4, text: '0.8', stars: 0, header: 1 },
  { score: 0, text: '', stars: 0, header: 0 },
  { score: '', text: '', stars: 0, header: 0 },
])('a score of "$score" shows as $text with $stars stars', ({ score, text, stars, header }) => {
  expect([scoreText(score), starOf(score), starCount(score)]).toEqual([text, stars, header])
})

// In the tabs 12000 becomes 1.2w and 20000 becomes 2w, without `.0`, while 9999 stays whole. The
// last tab shows no count even when there is one.
test('large counts are abbreviated', () => {
  expect([999, '1000', 'x'].map(countText)).toEqual(['999', '1000+', '0'])
  const tabs = (counts: Parameters<typeof reviewTabs>[0]) => reviewTabs(counts).map(({ text }) => text)
  expect(tabs({ image: 12000, good: 20000, normal: 9999, bad: 3 })).toEqual([
    '全部',
    '有图(1.2w)',
    '推荐(2w)',
    '一般(9999)',
    '不推荐',
  ])
  expect(tabs(null)).toEqual(['全部', '有图', '推荐', '一般', '不推荐'])
})

// The index 3 serves as key when a review has no id. An avatar link may be wrapped in braces and
// quotes, and `imgs` is one string, split at semicolons and commas, with empty entries dropped.
test.each<{ review: ProductReview; shown: object }>([
  { review: {}, shown: { key: 3, name: '匿名用户', avatar: '/static/img/user.png', text: '', pictures: [] } },
  {
    review: {
      reviewid: 9,
      name: '小舟',
      imgurl: '{"https://a/b.png"}',
      text: '好',
      images: ['x.jpg'],
      userid: 5,
    },
    shown: { key: 9, userId: 5, name: '小舟', avatar: 'https://a/b.png', text: '好', pictures: ['x.jpg'] },
  },
  {
    review: { imgs: 'https://a/1.jpg; https://a/2.jpg,,https://a/3.jpg;https://a/4.jpg', addr: '上海' },
    shown: { pictures: [1, 2, 3, 4].map((n) => `https://a/${n}.jpg`), origin: '上海' },
  },
])('$review is read as $shown', ({ review, shown }) => {
  expect(reviewItem(review, 3)).toMatchObject(shown)
})

const $page = { el: document.body, vm: null }
const global = { mocks: { $page } }

test('a long text expands, a picture opens a preview of all, and authors open with `clickableUser` only', async () => {
  // The two texts sit on either side of the folding limit: 85 characters get a button, 84 don't.
  const long = { reviewid: 1, text: '好'.repeat(85), images: ['a', 'b', 'c', 'd'], addcode: 5 }
  const list = [long, { reviewid: 2, text: '好'.repeat(84) }]
  const popup = mount(ReviewPopup, { props: { visible: true, list }, global })
  expect(popup.findAll('.fold').map((button) => button.text())).toEqual(['展开'])
  await popup.get('.fold').trigger('click')
  expect(popup.get('.fold').text()).toBe('收起')

  expect(popup.findAll('.picture')).toHaveLength(3)
  await popup.findAll('.picture')[1].trigger('click')
  // The row shows three pictures, but the event carries all four and the index of the tapped one.
  expect(popup.emitted('previewImg')).toEqual([[['a', 'b', 'c', 'd'], 1]])
  await popup.get('.user').trigger('click')
  expect(popup.emitted('goUser')).toBeUndefined()
  await popup.setProps({ clickableUser: true })
  await popup.get('.user').trigger('click')
  expect(popup.emitted('goUser')).toEqual([[5]])
})

test('race condition: reviews of the previous filter are dropped, and a failure can be retried', async () => {
  const slow = deferredReply<FakeReply>()
  let fails = true
  const review = (reviewid: number) =>
    ok({ list: [{ reviewid, text: `第 ${reviewid} 条` }], total: 1, avgScore: 4 })
  const seen = fakeServer(({ query }) => {
    if (query.filter === 'all') return slow.reply
    return fails ? refused(500, '稍后再试') : review(2)
  })
  const props = { visible: true, kind: 'exhibition', itemId: 7 } as const
  const reviews = mount(ItemReviews, { props, global })
  await reviews.findAll('[role="tab"]')[2].trigger('click')
  // The reply for `all` arrives after the filter has changed. It must neither show its review nor
  // replace the error of the newer request.
  slow.give(review(1))
  await flushPromises()
  expect(reviews.text()).toContain('加载失败')
  expect(reviews.text()).not.toContain('第 1 条')

  fails = false
  await reviews.get('.retry-row').trigger('click')
  await flushPromises()
  expect(reviews.text()).toContain('第 2 条')
  expect(reviews.emitted('update:score')!.at(-1)).toEqual([4])
  // The retry repeats the filter in use, not the initial `all`.
  expect(seen.map(({ query }) => query.filter)).toEqual(['all', 'recommend', 'recommend'])
})
