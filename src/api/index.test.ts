/*
 * Pins down what the API methods hand to the network layer: method, path and data, after defaults
 * are filled in and empty fields dropped. Only the network module is mocked, so the real API and
 * request code runs down to that boundary. Most cases are rows of one table with a shared body;
 * separate tests cover the sharing of requests and the signing of images. The tests use one mock,
 * which is reset before each.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import * as network from '@/platform/network'
import { privacy } from '@/utils/privacy'
import { api } from '.'

// Vitest hoists this call above the imports, so the API modules already load with the mocked
// network.
vi.mock('@/platform/network')

const request = vi.mocked(network.request)
/**
 * Two layers: the HTTP reply with status 200, and in its `data` the server's envelope, where code
 * 0 goes with a successful call.
 */
const answer = (data: unknown) => ({ status: 200, headers: {}, data: { code: 0, msg: '', data } })

beforeEach(() => {
  privacy.markAgreed()
  // The reset drops recorded calls, which `toHaveBeenCalledOnce` would otherwise add up across
  // tests, and also the implementation that the last test installs.
  request.mockReset().mockResolvedValue(answer(null))
})

test.each([
  {
    rule: 'the first page of a chat history is requested without lastMessageId',
    call: () => api.chat.getMessages(7, 0),
    sent: ['GET', '/open/chat/messages', { sessionId: 7, pageSize: 20 }],
  },
  {
    rule: 'a message is sent without its empty fields',
    call: () => api.chat.sendMessage(7, '', 0),
    sent: ['POST', '/open/chat/send', { sessionId: 7, messageType: 0 }],
  },
  {
    rule: 'a chat setting of 0 is sent, an undefined one is not',
    // Tells 0 from undefined: a plain truthiness check in the method would lose the 0 and fail
    // this row.
    call: () => api.chat.updateMemberSettings(7, undefined, 0),
    sent: ['POST', '/open/chat/member/settings', { sessionId: 7, isTop: 0 }],
  },
  {
    rule: 'a group is public by default',
    call: () => api.chat.createGroup('同行'),
    sent: [
      'POST',
      '/open/chat/group',
      { name: '同行', intro: '', memberIds: '', isPublic: 1, needFollow: 0 },
    ],
  },
  {
    rule: 'a group can be private',
    call: () => api.chat.createGroup('同行', '', '', 0, 0),
    sent: [
      'POST',
      '/open/chat/group',
      { name: '同行', intro: '', memberIds: '', isPublic: 0, needFollow: 0 },
    ],
  },
  {
    rule: 'a chat can be looked up without creating it',
    call: () => api.chat.getChatByUserId(3, { create: 'false' }),
    sent: ['GET', '/open/chat/chat', { userId: 3, create: 'false' }],
  },
  {
    rule: 'a flag of 0 unfollows',
    // The flag chooses the address and isn't part of the body.
    call: () => api.user.follow(3, 0),
    sent: ['POST', '/open/user/unfollow', { targetUserId: 3 }],
  },
  {
    rule: 'a post is added to the favourites without a typeid',
    call: () => api.home.collect(5),
    sent: ['POST', '/open/interaction/collect', { lordid: 5, state: 1 }],
  },
  {
    rule: 'the list of all notices has no type',
    call: () => api.message.getAllMessages(1, 20, undefined, ''),
    sent: ['GET', '/open/message/list', { page: 1, pageSize: 20 }],
  },
  {
    rule: 'page 0 of the works is not sent',
    call: () => api.creator.getWorksStats({ page: 0 }),
    sent: ['GET', '/open/creator/works/stats', { days: 7, type: 'all', pageSize: 10 }],
  },
  {
    rule: 'an extra query overrides the arguments',
    // Each empty argument gets its default: "" becomes "all", the zeros become page 1 and size 10.
    // The extra query is applied last, so "draft" replaces "published".
    call: () => api.qiyehao.getProducts('published', '', 0, 0, { status: 'draft' }),
    sent: ['GET', '/open/qiyehao/products', { status: 'draft', type: 'all', page: 1, pageSize: 10 }],
  },
  {
    rule: 'an empty keyword is sent as well',
    call: () => api.qiyehao.getActivityOrders('', ''),
    sent: [
      'GET',
      '/open/api/activity/publisher-orders',
      { category: 'all', keyword: '', page: 1, pageSize: 10 },
    ],
  },
  {
    rule: 'a preview is requested with 1',
    call: () => api.home.getDetail(5, true),
    sent: ['GET', '/open/home/detail', { lordid: 5, preview: 1 }],
  },
  {
    rule: 'deleting an account keeps its content by default',
    // `data` is a string here because the body is serialised before it reaches the network, so the
    // comparison is with the exact JSON text.
    call: () => api.auth.deleteAccount(),
    sent: ['POST', '/open/auth/deleteAccount', '{"keepContent":true}'],
  },
  {
    rule: 'a batch is sent as a JSON array',
    call: () => api.message.markAsReadBatch([4, 5]),
    sent: ['POST', '/open/message/read/batch', '[4,5]'],
  },
])('$rule', async ({ call, sent: [method, path, data] }) => {
  await call()
  expect(request).toHaveBeenCalledOnce()
  // Matches only the end of the URL, so the base URL doesn't matter. The path becomes a regular
  // expression: characters such as "?" in a new row would need escaping.
  expect(request.mock.calls[0][0]).toMatchObject({ method, url: expect.stringMatching(`${path}$`) })
  // `toEqual` treats a key with the value undefined like an absent one.
  expect(request.mock.calls[0][0].data).toEqual(data)
})

test('two likes of a post at the same time share one request', async () => {
  // Both calls start before either is answered, which is the case that `dedupe` covers.
  const replies = await Promise.all([api.home.like(5), api.home.like(5)])
  expect(request).toHaveBeenCalledOnce()
  expect(replies[0]).toBe(replies[1])
})

test('images of notices get signed URLs, each requested once', async () => {
  // Answers by address: a signing request gets a URL, any other request gets two notices with the
  // same image key.
  request.mockImplementation(async ({ url }) =>
    answer(
      url.endsWith('sign-url') ? 'https://files.example/a.jpg?s=1' : [{ img: 'a.jpg' }, { img: 'a.jpg' }],
    ),
  )
  const { data } = await api.message.getSystemMessages(1, 20)
  expect(data.map((notice) => notice.img)).toEqual(Array(2).fill('https://files.example/a.jpg?s=1'))
  // One request for the list and one for signing, since both notices share "a.jpg".
  expect(request).toHaveBeenCalledTimes(2)
})
