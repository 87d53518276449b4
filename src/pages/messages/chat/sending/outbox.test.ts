import { beforeEach, expect, test } from 'vitest'
import * as events from '@/platform/events'
import { auth } from '@/utils/auth'
import { removeSession, setUserInfo } from '@/utils/login/session'
import { newMessage } from '../listedMessage'
import { removeFromOutbox, addToOutbox, outboxOf } from './outbox'

const restart = () => events.emit('bz:logout')

beforeEach(() => {
  localStorage.clear()
  restart()
  setUserInfo({ userId: 1 })
})

test('what was not sent is there after a restart, under its own name, and for its writer alone', () => {
  const message = newMessage(null, null, { messageType: 0, content: '你好' })
  addToOutbox('user_2', message)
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

test('a chat that opens again follows a message that is still on its way', () => {
  const message = newMessage(null, null, { messageType: 0, content: '你好' })
  addToOutbox('user_2', message)
  expect(outboxOf('user_2')[0]).toBe(message)

  removeFromOutbox('user_2', message)
  restart()
  expect(outboxOf('user_2')).toEqual([])
})

test('what is written after the session has expired is there when its writer signs in again', () => {
  removeSession({ byItself: true })
  addToOutbox('user_2', newMessage(null, null, { messageType: 0, content: '你好' }))
  auth.beginSession('token', { userId: 1 })
  expect(outboxOf('user_2')).toHaveLength(1)

  auth.beginSession('token', { userId: 2 })
  expect(outboxOf('user_2')).toEqual([])
})
