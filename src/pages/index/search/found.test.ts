/*
 * Checks how search results with varying field names become cards, and how the post list deals
 * with pages that hold nothing for the chosen tab. The card tables compare only the fields they
 * name, so other fields may change freely.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { beforeEach, expect, test, vi } from 'vitest'
import { searchApi } from '@/api/search'
import { type FoundExhibition, foundExhibition, type FoundProduct, foundProduct } from './foundModules'
import { type FoundPost, foundPostCard } from './foundPosts'
import PostResults from './PostResults.vue'
import { searchTabOf } from './searchTabs'

const PICTURE = 'https://a/1.jpg'

// Pictures may arrive as a list in braces or separated by semicolons, and the first usable one
// counts. The text "null" and a relative avatar path don't count as pictures, so defaults or other
// fields replace them.
test.each<{ post: FoundPost; card: object }>([
  {
    post: {},
    card: { id: '', nickname: '用户', avatar: '/static/img/user.png', img: '/static/img/bg01.png' },
  },
  {
    post: { postId: 7, lordid: 8, authorName: '林', laud: 3 },
    card: { id: 7, nickname: '林', likeCount: 3 },
  },
  { post: { imgs: `{"${PICTURE}","https://a/2.jpg"}` }, card: { img: PICTURE } },
  { post: { coverImage: 'null', avatar: 'faces/1.jpg' }, card: { avatar: '/static/img/user.png' } },
  { post: { typeid: 1, avatar: `;${PICTURE}` }, card: { img: PICTURE, isVideo: false } },
  { post: { typeid: 31, videoUrl: 'a.mp4' }, card: { isVideo: true } },
])('$post is shown as $card', ({ post, card }) => {
  expect(foundPostCard(post)).toMatchObject(card)
})

// Followers come first in the note; without them the publisher's name is shown.
test.each<{ item: FoundExhibition; card: object }>([
  { item: { exhibitionId: 5, name: '茶展', followCount: 12 }, card: { id: 5, note: '12人正在关注' } },
  { item: { id: 5, nickname: '东岸' }, card: { note: '东岸', coverImage: '/static/img/bg01.png' } },
])('the exhibition $item is shown as $card', ({ item, card }) => {
  expect(foundExhibition(item)).toMatchObject(card)
})

// A fee of 0 is a real price and wins over the price of 5. Trailing zeros go, and 15000 sales
// become 1.5万.
test.each<{ item: FoundProduct; card: object }>([
  {
    item: { title: '签证', price: '99.90', yishou: 15000 },
    card: { name: '签证', price: '99.9', sales: '1.5万' },
  },
  {
    item: { productId: 3, fee: 0, price: 5, sales: 2 },
    card: { id: 3, price: '0', sales: '2', isVisa: true },
  },
])('the product $item is shown as $card', ({ item, card }) => {
  expect(foundProduct(item, true)).toMatchObject(card)
})

// Puts the real search back, so each case counts its own calls.
beforeEach(() => vi.restoreAllMocks())

// Each letter is one page with a single post: v is a type that this tab leaves out, p one that it
// shows. In the second case a fourth page exists but is never asked for.
test.each([
  { rule: 'two pages without a matching result are skipped', pages: ['v', 'v', 'p'], shown: 1, asked: 3 },
  {
    rule: 'the list ends after a third page without a matching result',
    pages: ['v', 'v', 'v', 'p'],
    shown: 0,
    asked: 3,
  },
])('$rule', async ({ pages, shown, asked }) => {
  const search = vi.spyOn(searchApi, 'search').mockImplementation(async (_word, _type, page) => {
    const post = { lordid: page, typeid: pages[page - 1] === 'v' ? 35 : 31 }
    return { code: 0, msg: '', data: { list: [post], page, totalPages: pages.length } } as never
  })
  // Mounting starts the first search, so the test calls no load itself.
  const results = mount(PostResults, { props: { word: '茶', tab: searchTabOf('tuwen') } })
  await flushPromises()
  expect([results.vm.postList.length, search.mock.calls.length]).toEqual([shown, asked])
})
