/*
 * Covers what a post row shows and where it leads: relative time, shortened counts, the intro text
 * and the page that opens on a tap. Most cases are tables of input and expected text, and the last
 * one converts a raw post and opens it with navigation replaced by a spy.
 */
import { expect, test, vi } from 'vitest'
import type { RowPost } from '@/api/home'
import * as navigation from '@/platform/navigation'
import { fakeServer, ok } from '@/testing/fakeServer'
import { formatNumber } from '@/utils/text/counts'
import { MINUTE_MS } from '#shared/durations'
import { formatTime, getIntro, openShownPost, toShownPost } from './shownPost'

/**
 * Noon on 10 March in local time. The distance to midnight keeps the expected date the same if the
 * clocks change in between.
 */
const NOW = new Date(2026, 2, 10, 12).getTime()
const ago = (minutes: number): number => NOW - minutes * MINUTE_MS

// Parts of a unit are dropped, so 59.9 minutes show as 59. Future times count as just now. After a
// week the given format takes over: eight days before 10 March is 3/2. Text that is no time is
// returned as it is.
test.each([
  ['an hour in the future', ago(-60), '刚刚'],
  ['half a minute ago', ago(0.5), '刚刚'],
  ['59 minutes ago', ago(59.9), '59分钟前'],
  ['23 hours ago', ago(23 * 60), '23小时前'],
  ['6 days ago', ago(6 * 24 * 60), '6天前'],
  ['8 days ago', ago(8 * 24 * 60), '3/2'],
  ['at an unreadable time', '待定', '待定'],
  ['at no time', null, ''],
])('a post published %s shows the time "%s"', (_age, published, shown) => {
  expect(formatTime(published, NOW, (date) => `${date.getMonth() + 1}/${date.getDate()}`)).toBe(shown)
})

// Counts stay plain up to 9999 and are shortened from 10,000 on.
test.each([
  [9999, '9999'],
  [10_000, '1.0w'],
  [15_432, '1.5w'],
])('the count %d shows as %s', (count, shown) => {
  expect(formatNumber(count)).toBe(shown)
})

// Markdown is only removed if the text contains a "### " heading, which is why the sum with
// asterisks stays whole. The title is compared after its spaces are collapsed, so two spaces in it
// still match one in the content.
test.each([
  {
    rule: 'lines and paragraphs become one line',
    post: { content: '<p>灯亮了<br/>就好</p><p>明天见</p>' },
    intro: '灯亮了 就好 明天见',
  },
  {
    rule: 'an escaped tag stays as text',
    post: { content: '用 &lt;b&gt; 加粗' },
    intro: '用 <b> 加粗',
  },
  {
    rule: 'the next field replaces an empty one',
    post: { content: '', othername: '别名', summary: '摘要' },
    intro: '别名',
  },
  {
    rule: 'Markdown marks are removed from headings, lists and quotes',
    post: { content: '前言\n### 观察\n- **机场**：*打车四十分钟*\n  - 结论：住近些\n&gt; 先查日历' },
    intro: '前言 观察 机场：打车四十分钟 结论：住近些 先查日历',
  },
  {
    rule: 'characters that are no Markdown stay',
    post: { content: '3*4 - 2*5 > 1' },
    intro: '3*4 - 2*5 > 1',
  },
  {
    rule: 'an intro that repeats the title is empty',
    post: { title: '看  展', content: '<p>看 展</p>' },
    intro: '',
  },
])('the intro of a post: $rule', ({ post, intro }) => {
  expect(getIntro(post)).toBe(intro)
})

// The product type decides before the content type: the first case has typeid 1 but opens the
// group tour, while the same typeid without a product type opens the question page. For a video,
// the first of its pictures becomes the cover.
test.each([
  { post: { producetype: 1, typeid: 1 }, page: /^\/pages\/durad\/pro_groupinfo\?id=7$/ },
  { post: { producetype: 2, typeid: 12 }, page: /^\/pages\/durad\/pro_visainfo\?id=7$/ },
  { post: { typeid: 1 }, page: /^\/pages\/info\/wenda\?id=7$/ },
  { post: { typeid: 2 }, page: /^\/pages\/info\/zhan\?id=7$/ },
  { post: { typeid: 31 }, page: /^\/pages\/info\/info\?id=7$/ },
  {
    post: { typeid: 35, imgs: '/static/a.jpg;/static/b.jpg' },
    page: /video_\w+\?id=7&cover=%2Fstatic%2Fa.jpg$/,
  },
])('$post opens the page of its kind', ({ post, page }) => {
  const push = vi.spyOn(navigation, 'push').mockResolvedValue(true)
  fakeServer(() => ok(null)) // the player preloads its post
  openShownPost(toShownPost({ lordid: 7, title: '', ...post } as RowPost))
  expect(push.mock.lastCall![0]).toMatch(page)
})
