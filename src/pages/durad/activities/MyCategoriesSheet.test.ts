/*
 * Mounts the category sheet against a fake server and checks which updates it sends. The helper
 * open gives a test the loaded sheet, a way to tap a button by its text, and the bodies of the
 * updates; the tests differ in the reply for the profile.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { expect, test } from 'vitest'
import { type FakeReply, fakeServer, ok, refused } from '@/testing/fakeServer'
import { privacy } from '@/utils/privacy'
import MyCategoriesSheet from './MyCategoriesSheet.vue'

const tags = ['咖啡局', '读书会'].map((label, dicsid) => ({ key: label, label, dicsid }))

async function open(profile: FakeReply) {
  privacy.markAgreed()
  const seen = fakeServer(({ path }) =>
    path.endsWith('/tabs') ? ok(tags) : path.endsWith('/profile') ? profile : ok(),
  )
  const sheet = mount(MyCategoriesSheet, { props: { visible: false } })
  await sheet.setProps({ visible: true })
  await flushPromises()
  const tap = async (text: string) => {
    await sheet
      .findAll('button')
      .find((button) => button.text() === text)!
      .trigger('click')
    await flushPromises()
  }
  // Evaluated on each call, so it includes requests sent after open has returned.
  const saved = () => seen.filter(({ path }) => path.endsWith('/update')).map(({ body }) => JSON.parse(body))
  return { sheet, tap, saved }
}

test('closing the sheet saves changed categories, and sends nothing without changes', async () => {
  const { sheet, tap, saved } = await open(ok({ tags: ['骑行'] }))
  await sheet.find('[aria-label="关闭"]').trigger('click')
  expect(saved()).toEqual([])
  // No parent reacts to the closing, so visible is still true and the test goes on with the same
  // sheet.
  await tap('咖啡局')
  await sheet.find('[aria-label="关闭"]').trigger('click')
  await flushPromises()
  // 骑行 isn't among the offered tags, yet it is kept, and the new choice follows it.
  expect(saved()).toEqual([{ tags: ['骑行', '咖啡局'] }])
})

test('at most ten categories can be chosen', async () => {
  const { tap, saved } = await open(ok({ tags: Array.from({ length: 10 }, (_, i) => `词${i}`) }))
  await tap('咖啡局')
  await tap('确定')
  // The profile already holds ten, so the tap must not add an eleventh, though confirming still
  // sends an update.
  expect(saved()[0].tags).toHaveLength(10)
})

test('categories that failed to load are not overwritten', async () => {
  const { sheet, tap, saved } = await open(refused(500, '稍后再试'))
  await tap('确定')
  await sheet.find('[aria-label="关闭"]').trigger('click')
  expect(saved()).toEqual([])
  expect(sheet.text()).toContain('加载失败')
})
