/*
 * Follows the text of a field from one start of the app to the next, and past a logout. Only the
 * module is loaded anew; `localStorage` stays, as it does on a device.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { auth } from '@/utils/auth'
import { setUserInfo } from '@/utils/login/session'
import { fakeServer } from '@/testing/fakeServer'

/** Loads the module again, as a restart of the app does. */
function start() {
  // Without the reset, the import would return the module instance that is already loaded.
  vi.resetModules()
  return import('./fieldDrafts')
}

beforeEach(() => {
  localStorage.clear()
  setUserInfo({ userId: 1 })
})

test('a draft survives a restart until it is cleared', async () => {
  const { saveFieldDraft } = await start()
  saveFieldDraft('user_2', '展位')
  saveFieldDraft('group_2', '早')
  const { getFieldDraft, saveFieldDraft: saveAgain } = await start()
  expect([getFieldDraft('user_2'), getFieldDraft('group_2'), getFieldDraft('user_3')]).toEqual([
    '展位',
    '早',
    '',
  ])

  saveAgain('user_2', '')
  saveAgain('group_2', '')
  // Clearing the last text removes the whole storage entry instead of leaving an empty object.
  expect(Object.keys(localStorage).filter((key) => key.includes('typed'))).toEqual([])
})

test('a logout deletes the drafts, and a page that closes later saves none for the next user', async () => {
  fakeServer(() => ({ body: { code: 0 } }))
  const { saveFieldDraft } = await start()
  saveFieldDraft('user_2', '只给你看')
  auth.logout()
  saveFieldDraft('user_2', '只给你看')
  expect(JSON.stringify(localStorage)).not.toContain('只给你看')

  // The functions loaded for user 1 are still in use here, like those of a page left open.
  setUserInfo({ userId: 3 })
  saveFieldDraft('user_2', '只给你看')
  expect(JSON.stringify(localStorage)).not.toContain('只给你看')
})
