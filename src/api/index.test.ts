import { beforeEach, expect, test, vi } from 'vitest'
import * as network from '@/platform/network'
import { privacy } from '@/utils/privacy'
import { api } from '.'

vi.mock('@/platform/network')

const request = vi.mocked(network.request)
const answer = (data: unknown) => ({ status: 200, headers: {}, data: { code: 0, msg: '', data } })

beforeEach(() => {
  privacy.markAgreed()
  request.mockReset().mockResolvedValue(answer(null))
})

test.each([
  {
    rule: 'a history begins with its newest messages',
    call: () => api.chat.getMessages(7, 0),
    sent: ['GET', '/open/chat/messages', { sessionId: 7, pageSize: 20 }],
  },
  {
    rule: 'a message sends only what it has',
    call: () => api.chat.sendMessage(7, '', 0),
    sent: ['POST', '/open/chat/send', { sessionId: 7, messageType: 0 }],
  },
  {
    rule: 'a switched-off setting is sent, an untouched one is not',
    call: () => api.chat.updateMemberSettings(7, undefined, 0),
    sent: ['POST', '/open/chat/member/settings', { sessionId: 7, isTop: 0 }],
  },
  {
    rule: 'a group is public unless told otherwise',
    call: () => api.chat.createGroup('同行'),
    sent: [
      'POST',
      '/open/chat/group',
      { name: '同行', intro: '', memberIds: '', isPublic: 1, needFollow: 0 },
    ],
  },
  {
    rule: 'a group can be closed',
    call: () => api.chat.createGroup('同行', '', '', 0, 0),
    sent: [
      'POST',
      '/open/chat/group',
      { name: '同行', intro: '', memberIds: '', isPublic: 0, needFollow: 0 },
    ],
  },
  {
    rule: 'a look-up creates no chat',
    call: () => api.chat.getChatByUserId(3, { create: 'false' }),
    sent: ['GET', '/open/chat/chat', { userId: 3, create: 'false' }],
  },
  {
    rule: 'only 1 follows',
    call: () => api.user.follow(3, 0),
    sent: ['POST', '/open/user/unfollow', { targetUserId: 3 }],
  },
  {
    rule: 'a post is collected without a type',
    call: () => api.home.collect(5),
    sent: ['POST', '/open/interaction/collect', { lordid: 5, state: 1 }],
  },
  {
    rule: 'all notices need no type',
    call: () => api.message.getAllMessages(1, 20, undefined, ''),
    sent: ['GET', '/open/message/list', { page: 1, pageSize: 20 }],
  },
  {
    rule: 'the first page of works needs no number',
    call: () => api.creator.getWorksStats({ page: 0 }),
    sent: ['GET', '/open/creator/works/stats', { days: 7, type: 'all', pageSize: 10 }],
  },
  {
    rule: 'an extra query overrides the arguments',
    call: () => api.qiyehao.getProducts('published', '', 0, 0, { status: 'draft' }),
    sent: ['GET', '/open/qiyehao/products', { status: 'draft', type: 'all', page: 1, pageSize: 10 }],
  },
  {
    rule: 'an empty keyword is sent',
    call: () => api.qiyehao.getActivityOrders('', ''),
    sent: [
      'GET',
      '/open/api/activity/publisher-orders',
      { category: 'all', keyword: '', page: 1, pageSize: 10 },
    ],
  },
  {
    rule: 'a preview is asked for by number',
    call: () => api.home.getDetail(5, true),
    sent: ['GET', '/open/home/detail', { lordid: 5, preview: 1 }],
  },
  {
    rule: 'content stays unless the user says no',
    call: () => api.auth.deleteAccount(),
    sent: ['POST', '/open/auth/deleteAccount', '{"keepContent":true}'],
  },
  {
    rule: 'a batch is a bare list',
    call: () => api.message.markAsReadBatch([4, 5]),
    sent: ['POST', '/open/message/read/batch', '[4,5]'],
  },
])('$rule', async ({ call, sent: [method, path, data] }) => {
  await call()
  expect(request).toHaveBeenCalledOnce()
  expect(request.mock.calls[0][0]).toMatchObject({ method, url: expect.stringMatching(`${path}$`) })
  expect(request.mock.calls[0][0].data).toEqual(data)
})

test('a second like of the same post shares the first one', async () => {
  const replies = await Promise.all([api.home.like(5), api.home.like(5)])
  expect(request).toHaveBeenCalledOnce()
  expect(replies[0]).toBe(replies[1])
})

test('notices arrive with pictures that can be shown', async () => {
  request.mockImplementation(async ({ url }) =>
    answer(
      url.endsWith('sign-url') ? 'https://files.example/a.jpg?s=1' : [{ img: 'a.jpg' }, { img: 'a.jpg' }],
    ),
  )
  const { data } = await api.message.getSystemMessages(1, 20)
  expect(data.map((notice) => notice.img)).toEqual(Array(2).fill('https://files.example/a.jpg?s=1'))
  expect(request).toHaveBeenCalledTimes(2)
})
