/*
 * Checks how fetched pages are combined with a message list that may hold unsent messages. Compact
 * strings such as "5 c1" are expanded into messages, passed to the list functions, and turned back
 * into strings, so each case reads as before and after. The cases cover merging, prepending,
 * server order and recalls.
 */
import { expect, test } from 'vitest'
import type { ListedMessage } from '../listedMessage'
import { inServerOrder, mergeNewest, prependOlder } from './messageList'

/** "7": a message of another user; "7c1": the user's own, on the server; "c1": the user's own, not sent yet. */
function message(name: string): ListedMessage {
  // Both groups are optional: "7c1" gives id "7" and clientMsgId "c1", while "c1" gives an empty
  // id and so the messageId "temp_c1".
  const [, id, clientMsgId] = /^(\d*)(c\d+)?$/.exec(name)!
  return {
    messageId: id ? Number(id) : `temp_${clientMsgId}`,
    clientMsgId,
    isMe: Boolean(clientMsgId),
    _status: id ? undefined : 'failed',
  } as ListedMessage
}

const list = (names: string): ListedMessage[] => names.split(' ').filter(Boolean).map(message)

const shown = (messages: ListedMessage[]): string =>
  messages
    .map(({ messageId, clientMsgId = '' }) => (Number(messageId) ? messageId : '') + clientMsgId)
    .join(' ')

test.each([
  { before: '5 6', fetched: '5 6 7', after: '5 6 7' },
  { before: '5 c1', fetched: '5 6', after: '5 c1 6' },
  { before: '5 c1', fetched: '5 6 7c1', after: '5 6 7c1' },
  { before: '5 c1 c2', fetched: '5 6c2 7', after: '5 c1 6c2 7' },
  { before: '5', fetched: '5 6c9', after: '5 6c9' },
  { before: '5 6', fetched: '2 3', after: '2 3 5 6' },
])('new messages "$fetched" merged into "$before" give "$after"', ({ before, fetched, after }) => {
  const messages = mergeNewest(list(before), list(fetched))
  expect(shown(messages)).toBe(after)
  // A listed message that received a server id must no longer be marked as failed.
  const unsent = messages.filter(({ _status }) => _status === 'failed')
  expect(unsent.every(({ messageId }) => !Number(messageId))).toBe(true)
})

test.each([
  { before: 'c1', older: '3 4', after: '3 4 c1' },
  { before: '5 c1', older: '3c1 4 5', after: '3c1 4 5' },
])('the older page "$older" prepended to "$before" gives "$after"', ({ before, older, after }) => {
  expect(shown(prependOlder(list(before), list(older)))).toBe(after)
})

test('messages follow the order of the server, and unsent ones stay where they were written', () => {
  // An unsent message takes the sort key of the server message before it: the keys 5 8 8 7 7 9 put
  // c2 behind 7 and c1 behind 8.
  expect(shown(inServerOrder(list('5 8 c1 7 c2 9')))).toBe('5 7 c2 8 c1 9')
})

test('a message that was recalled on the server loses its text', () => {
  const messages = list('5 6')
  messages[1].content = '发错了'
  // The result is ignored because the merge changes the listed objects themselves.
  mergeNewest(messages, [{ ...message('6'), isRecall: true, recallTime: '2026-03-10 12:00:00' }])
  expect(messages[1]).toMatchObject({ isRecall: true, content: '', recallTime: '2026-03-10 12:00:00' })
})
