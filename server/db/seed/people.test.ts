/*
 * Signs in as the first demo account, to check its seeded state and how its password is generated,
 * replaced and restored. The steps build on one another through the password kept in the folder,
 * so their order matters.
 */
import { expect, test } from 'vitest'
import { startServer } from '../../testing'
import { demoPassword } from './password'
import { addPeople } from './people'

test('the main account can apply for a role, and sign in with the configured or the stored password', async () => {
  const { context, guest } = await startServer()
  addPeople(context)
  const folder = `${context.filesDir}/..`
  const login = (password: string) => guest.post('/open/auth/login', { phone: '13800000001', password })

  const generated = await demoPassword(context, folder, '')
  const { data } = await login(generated)
  expect(data).toMatchObject({ userId: 1, nickname: '林小舟', renzhengGr: 2, renzhengQy: 2 })
  // Accounts 2 and 3 and the ids 9 to 108 follow account 1, which makes 102.
  expect(data.fanCount).toBeGreaterThanOrEqual(100)

  await demoPassword(context, folder, 'chosen-1')
  expect([(await login(generated)).code, (await login('chosen-1')).code]).toEqual([400, 0])
  expect(await demoPassword(context, folder, '')).toBe('chosen-1')

  context.db.run('UPDATE users SET password = NULL') // as in a new database beside an old password file
  await demoPassword(context, folder, '')
  expect((await login('chosen-1')).code).toBe(0)
})
