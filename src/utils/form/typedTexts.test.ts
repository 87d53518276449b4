/*
 * Checks that autosaved texts outlive a reload of the module, that emptying the last one removes
 * the record, and that nothing is written after a logout. Each start returns a new copy of the
 * module while localStorage stays, so what the second copy reads must come from storage.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { auth } from '@/utils/auth'
import { setUserInfo } from '@/utils/login/session'
import { fakeServer } from '@/testing/fakeServer'

/** A new run of the app. */
function start() {
  vi.resetModules()
  return import('./typedTexts')
}

beforeEach(() => {
  localStorage.clear()
  setUserInfo({ userId: 1 })
})

test('what was typed is there after a restart, until it is sent', async () => {
  const { keepTypedText } = await start()
  keepTypedText('user_2', '展位')
  keepTypedText('group_2', '早')
  const { typedText, keepTypedText: keepAgain } = await start()
  expect([typedText('user_2'), typedText('group_2'), typedText('user_3')]).toEqual(['展位', '早', ''])

  // Emptying one field leaves the other's text in the record; the key itself goes with the last
  // text.
  keepAgain('user_2', '')
  keepAgain('group_2', '')
  expect(Object.keys(localStorage).filter((key) => key.includes('typed'))).toEqual([])
})

test('a logout takes it along, and a page that closes after it leaves nothing to the next user', async () => {
  fakeServer(() => ({ body: { code: 0 } }))
  const { keepTypedText } = await start()
  keepTypedText('user_2', '只给你看')
  auth.logout()
  keepTypedText('user_2', '只给你看')
  expect(JSON.stringify(localStorage)).not.toContain('只给你看')

  // With a user present again, a missing user can't be what stops this write; the check for the
  // ended run has to.
  setUserInfo({ userId: 3 })
  keepTypedText('user_2', '只给你看')
  expect(JSON.stringify(localStorage)).not.toContain('只给你看')
})
