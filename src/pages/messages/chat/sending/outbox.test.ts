/*
 * Checks that the outbox keeps unsent messages in storage per user, while the records held in
 * memory are only a cache. Each test adds messages, then clears that cache, changes the user or
 * loads the module a second time, and reads the outbox again. The user is set anew before each
 * test because the storage key contains the owner of the local data.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import * as events from '@/platform/events'
import { auth } from '@/utils/auth'
import { removeSession, setUserInfo } from '@/utils/login/session'
import { newMessage } from '../listedMessage'
import { removeFromOutbox, addToOutbox, outboxOf } from './outbox'

/**
 * The logout event clears the in-memory records but not the stored messages, so the next
 * `outboxOf` rebuilds them with `_status` "failed", as after a real restart.
 */
const restart = () => events.emit('bz:logout')

beforeEach(() => {
  localStorage.clear()
  restart()
  setUserInfo({ userId: 1 })
})

test('unsent messages survive a restart with their client id, and only for their author', () => {
  const message = newMessage(null, null, { messageType: 0, content: '你好' })
  addToOutbox('user_2', message)
  // This picture has neither its file nor a `_remoteUrl`, so it is dropped while storing and only
  // the text is expected below.
  addToOutbox('user_2', newMessage(null, null, { messageType: 1, _localPath: '_doc/tmp/gone.jpg' }))
  restart()

  const { clientMsgId } = message
  expect(outboxOf('user_2')).toEqual([
    expect.objectContaining({ content: '你好', clientMsgId, _status: 'failed' }),
  ])
  expect(outboxOf('user_3')).toEqual([])

  restart()
  setUserInfo({ userId: 2 })
  expect(outboxOf('user_2')).toEqual([])
})

test('a reopened chat gets the same record of a message that is still being sent', () => {
  const message = newMessage(null, null, { messageType: 0, content: '你好' })
  addToOutbox('user_2', message)
  // `toBe` demands the same object, not an equal copy: a status set by the pending send must show
  // in the reopened chat.
  expect(outboxOf('user_2')[0]).toBe(message)

  removeFromOutbox('user_2', message)
  restart()
  expect(outboxOf('user_2')).toEqual([])
})

test('a message written after the session has expired is kept for the next login of its author', () => {
  removeSession({ expired: true })
  addToOutbox('user_2', newMessage(null, null, { messageType: 0, content: '你好' }))
  auth.beginSession('token', { userId: 1 })
  expect(outboxOf('user_2')).toHaveLength(1)

  auth.beginSession('token', { userId: 2 })
  expect(outboxOf('user_2')).toEqual([])
})

test('two windows keep the messages of each other', async () => {
  const textsIn = (window: { outboxOf: typeof outboxOf }) =>
    window.outboxOf('user_2').map(({ content }) => content)
  const [before, here, there] = ['之前', '这里', '那里'].map((content) =>
    newMessage(null, null, { messageType: 0, content }),
  )
  addToOutbox('user_2', before)
  // The next import evaluates the module afresh, with its own `records` but the same storage,
  // which is what a second window has.
  vi.resetModules()
  const other = await import('./outbox')
  expect(textsIn(other)).toEqual(['之前'])

  addToOutbox('user_2', here)
  other.addToOutbox('user_2', there)
  expect(textsIn({ outboxOf })).toEqual(['之前', '这里', '那里'])

  other.removeFromOutbox('user_2', before) // sent from there
  removeFromOutbox('user_2', here)
  expect([textsIn({ outboxOf }), textsIn(other)]).toEqual([['那里'], ['那里']])
})
