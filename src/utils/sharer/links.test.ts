import { mount } from '@vue/test-utils'
import { expect, test } from 'vitest'
import { defineComponent } from 'vue'
import { clientConfig } from '../clientConfig'
import { publishShareMixin, type PublishSharePayload } from '../publishShareMixin'
import { setUserInfo } from '../session'
import { contentShareLink, siteHashLink, userShareLink } from './links'

const site = clientConfig.site.url

test.each([
  [siteHashLink('/pages/user/user', { userId: 15 }), '/#/pages/user/user?userId=15'],
  [siteHashLink('/pages/user/user', {}), '/#/pages/user/user'],
  [siteHashLink('/a', { b: '', c: null, d: '展会' }), '/#/a?b=&d=展会'],
  [contentShareLink('txt', null), '/info/txt/?id='],
  [contentShareLink('video', 7), '/video/info?id=7'],
  [contentShareLink('activity', 7), '/info/activity/?id=7'],
  [userShareLink(15), '/user/info?id=15'],
])('%s leads to %s', (link, path) => {
  expect(link).toBe(site + path)
})

test.each(['lord', 'constructor'])('a "%s" has no page on the site', (kind) => {
  expect(contentShareLink(kind, 7)).toBe('')
})

function shareInfo(publishedId: string | null, payload?: PublishSharePayload) {
  const Page = defineComponent({
    mixins: [publishShareMixin],
    data: () => ({ publishedId }),
    methods: payload && { getPublishSharePayload: () => payload },
    render: () => null,
  })
  return mount(Page).vm.shareInfo
}

test('what was just published is shared in the name of its author', () => {
  setUserInfo({ userId: 1, username: 'lin', avatar: 'lin.jpg' })
  const route = '/pages/info/video'
  expect(shareInfo('7', { hrefType: 'video', cardType: 'video', route, title: '开展了' })).toMatchObject({
    title: '开展了',
    summary: '快来看看吧！',
    href: contentShareLink('video', 7),
    cardLink: '/pages/info/video?id=7',
    type: 'video',
    authorName: 'lin',
    authorAvatar: `${clientConfig.static.domain}lin.jpg`,
  })
})

test('without a post of its own, a page shares the site', () => {
  expect(shareInfo(null)).toMatchObject({ title: '我在柏舟发布了一条新内容', href: site, cardLink: '' })
})
