/*
 * Checks the share data that `publishShareMixin` computes, once with a published post and once
 * without. `shareInfo` mounts a bare page whose data and optional method stand for what a real
 * page supplies.
 */
import { mount } from '@vue/test-utils'
import { expect, test } from 'vitest'
import { defineComponent } from 'vue'
import { clientConfig } from '@/utils/clientConfig'
import { setUserInfo } from '@/utils/login/session'
import { contentShareLink } from '@/utils/sharer/links'
import { publishShareMixin, type PublishSharePayload } from './publishShareMixin'

const site = clientConfig.site.url

function shareInfo(publishedId: string | null, payload?: PublishSharePayload) {
  const Page = defineComponent({
    mixins: [publishShareMixin],
    data: () => ({ publishedId }),
    methods: payload && { getPublishSharePayload: () => payload },
    render: () => null,
  })
  return mount(Page).vm.shareInfo
}

test('a new post is shared with the name of its author', () => {
  // There is no nickname, so the username is expected as the author; the relative avatar path gets
  // the static domain in front.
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

// No payload method exists here either, so the default title is used.
test('without a new post, the page shares the site', () => {
  expect(shareInfo(null)).toMatchObject({ title: '我在柏舟发布了一条新内容', href: site, cardLink: '' })
})
