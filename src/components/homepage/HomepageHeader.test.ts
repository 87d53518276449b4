/*
 * Mounts the header with owners built by `homepageOwner` and checks the rendered text, both before
 * and after a record is present.
 */
import { mount } from '@vue/test-utils'
import { expect, test } from 'vitest'
import HomepageHeader from './HomepageHeader.vue'
import { homepageOwner } from './owner'

test('follow and fan counts stay empty until the record has loaded', async () => {
  const header = mount(HomepageHeader, {
    props: { owner: homepageOwner({}), noName: '用户' },
    global: { stubs: { 'status-bar': true } },
  })
  const numbers = () => header.findAll('.number').map((number) => number.text())
  expect(numbers()).toEqual(['关注', '粉丝'])

  // A fan count of 0 gives the same `owner.fanCount` as no record at all, so only the `record`
  // prop can tell a real 0 from one that is not loaded.
  const record = { followCount: 12, fanCount: 0 }
  await header.setProps({ record, owner: homepageOwner(record) })
  expect(numbers()).toEqual(['12 关注', '0 粉丝'])
})

test('the badge of a verified enterprise shows its verified name, not the company in the profile', () => {
  const record = { renzhengQy: 2, company: '自称的公司', verifiedCompany: '一苇会展' }
  const header = mount(HomepageHeader, {
    props: { owner: homepageOwner(record), record, noName: '用户' },
    global: { stubs: { 'status-bar': true } },
  })
  expect(header.find('.verify-badge').text()).toBe('一苇会展')
})
