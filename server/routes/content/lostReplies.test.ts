import { expect, test } from 'vitest'
import { addFile } from '../../db/seed/insert'
import { removeContent } from '../../services/content/removal'
import { startServer } from '../../testing'

const TXTADD = '/open/home/txtadd'
const words = { title: '开展第一天', content: '<p>人很多</p>', statusid: 5 }
const specs = JSON.stringify([{ price: 9990, quantity: 10 }])
const [REGION, CATEGORY] = [901, 902]
const exhibition = {
  title2: 'First day',
  shows: { showtime: '2026-05-03 至 2026-05-05', addr: '滨江路 1 号', area1: REGION, typecode1: CATEGORY },
}

test.each([
  { form: 'a picture post', path: TXTADD, sent: { ...words, typeid: 31 }, name: 'title' },
  { form: 'a video', path: TXTADD, sent: { ...words, typeid: 35 }, name: 'title' },
  { form: 'a question', path: TXTADD, sent: { ...words, typeid: 1 }, name: 'title' },
  { form: 'an exhibition', path: TXTADD, sent: { ...words, ...exhibition, typeid: 2 }, name: 'title' },
  {
    form: 'an activity',
    path: '/open/api/activity/save',
    sent: { title: '晚饭', startTime: '2026-05-03 18:00', statusId: 1 },
    name: 'title',
  },
  { form: 'a tour', path: '/open/group/save', sent: { name: '柏林七日', specs, statusid: 1 }, name: 'name' },
  { form: 'a visa', path: '/open/visa/save', sent: { name: '德国签证', specs, statusid: 1 }, name: 'name' },
])('$form is there once, however late its reply gets lost, and stays as it went out', async (row) => {
  const { path, sent, name } = row
  const { context, user, clock } = await startServer()
  const [me, other] = [user(), user()]
  context.db.insert('dics', { id: REGION, type: 3, name: '亚洲' })
  context.db.insert('dics', { id: CATEGORY, type: 2, name: '家具' })
  /** With its pictures uploaded anew, as after a restart. */
  const send = async (more: object = {}) => {
    const file = addFile(context, me.id, `${Math.random()}.jpg`, Buffer.from('x'))
    const reply = await me.postJson(path, { ...sent, imgs: file, videos: file, clientId: 'a', ...more })
    expect(reply).toMatchObject({ code: 0 })
    return reply.data.id ?? reply.data
  }
  const titles = () => context.db.column('SELECT title FROM content WHERE deleted_at IS NULL ORDER BY id')
  const isOut = async (who: typeof me) => (await who.get('/open/home/sent', { clientId: 'a' })).data

  const id = await send({ [name]: '草稿', statusid: 0, statusId: 0 })
  expect(await isOut(me)).toBe(false)
  expect(await send()).toBe(id)
  expect([await isOut(me), await isOut(other)]).toEqual([true, false])
  clock.now += 3 * 24 * 3_600_000
  expect(await send()).toBe(id)
  const next = await send({ [name]: '另一篇' })
  expect(await send({ [name]: '另一篇' })).toBe(next)
  expect(titles()).toEqual([Object.entries(sent).find(([key]) => key === name)?.[1], '另一篇'])

  const imgs = context.db.value('SELECT imgs FROM content WHERE id = ?', next)
  await removeContent(context, me.id, [next])
  expect(await isOut(me)).toBe(false)
  const lost = await me.postJson(path, { ...sent, imgs, clientId: 'a' })
  expect(lost).toMatchObject({ code: 404, msg: expect.stringContaining('第1张图片已失效') })
  expect(await send({ [name]: '另一篇' })).not.toBe(next)
  expect(titles()).toHaveLength(2)
})
