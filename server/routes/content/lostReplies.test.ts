import { expect, test } from 'vitest'
import { addFile } from '../../db/seed/insert'
import { removeContent } from '../../services/content/removal'
import { startServer } from '../../testing'

const TXTADD = '/open/home/txtadd'
const words = { title: '开展第一天', content: '<p>人很多</p>', statusid: 5 }
const specs = JSON.stringify([{ price: 9990, quantity: 10 }])

test.each([
  { form: 'a picture post', path: TXTADD, sent: { ...words, typeid: 31 }, name: 'title' },
  { form: 'a video', path: TXTADD, sent: { ...words, typeid: 35 }, name: 'title' },
  { form: 'a question', path: TXTADD, sent: { ...words, typeid: 1 }, name: 'title' },
  { form: 'an exhibition', path: TXTADD, sent: { ...words, typeid: 2, statusid: 0 }, name: 'title' },
  {
    form: 'an activity',
    path: '/open/api/activity/save',
    sent: { title: '晚饭', startTime: '2026-05-03 18:00', statusId: 1 },
    name: 'title',
  },
  { form: 'a tour', path: '/open/group/save', sent: { name: '柏林七日', specs, statusid: 1 }, name: 'name' },
  { form: 'a visa', path: '/open/visa/save', sent: { name: '德国签证', specs, statusid: 1 }, name: 'name' },
])('$form is there once, however often and late its reply gets lost', async ({ form, path, sent, name }) => {
  const { context, user, clock } = await startServer()
  const [me, other] = [user(), user()]
  let file = addFile(context, me.id, 'hall.jpg', Buffer.from('x'))
  const send = async (more: object = {}) => {
    const reply = await me.postJson(path, { ...sent, imgs: file, videos: file, clientId: 'a', ...more })
    expect(reply).toMatchObject({ code: 0 })
    return reply.data.id ?? reply.data
  }
  const titles = () => context.db.column('SELECT title FROM content WHERE deleted_at IS NULL')

  const id = await send()
  expect(await send()).toBe(id)
  clock.now += 3 * 24 * 3_600_000
  expect(await send({ [name]: '改过' })).toBe(id)
  expect(titles()).toEqual(['改过'])
  const isOut = async (who: typeof me) => (await who.get('/open/home/sent', { clientId: 'a' })).data
  expect([await isOut(me), await isOut(other)]).toEqual([form !== 'an exhibition', false])

  await removeContent(context, me.id, [id])
  file = addFile(context, me.id, 'again.jpg', Buffer.from('x'))
  expect(await isOut(me)).toBe(false)
  expect(await send({ [name]: '再来' })).not.toBe(id)
  expect(titles()).toEqual(['再来'])
})
