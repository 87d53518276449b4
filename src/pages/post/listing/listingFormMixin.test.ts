/*
 * Runs the listing form's status changes and stock check through the visa page, against a fake
 * server that answers from a plain object. Tests change that object after the form has loaded it,
 * so a new value in the form proves that it was loaded again.
 */
import { mount } from '@vue/test-utils'
import { expect, test, vi } from 'vitest'
import { fakeServer, ok, refused } from '@/testing/fakeServer'
import { setToken, setUserInfo } from '@/utils/login/session'
import { privacy } from '@/utils/privacy'
import PostVisa from '../post_visa.vue'

/**
 * Opens stored listing 7 as a logged-in user who has agreed to the privacy terms. Child components
 * are stubbed, and the awaited `openForm` means the fields are filled on return.
 */
async function openVisa() {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  privacy.markAgreed()
  setUserInfo({ userId: 1 })
  setToken('t')
  const form = mount(PostVisa, { shallow: true }).vm
  await form.openForm('7')
  return form
}

test('a refused status change reloads the listing and shows its current status', async () => {
  const visa = { id: 7, statusid: 1, statusremark: '', name: '德国签证', info: '' }
  fakeServer(({ path }) => (path.endsWith('withdraw') ? refused(409, '商品不在审核中') : ok(visa)))
  const form = await openVisa()
  expect(form.stage).toBe('inReview')

  visa.statusid = 2 // approved meanwhile
  form.withdraw()
  // Confirming starts the request without returning its promise, so the result is polled. The 409
  // carries a code, which makes the form reload and find status 2.
  form.onConfirmClick()
  await expect.poll(() => form.stage).toBe('public')
  expect(form.tip).toContain('已上架')
})

test('taking a product offline reloads its stock, so that sold items are not offered again', async () => {
  const specs = [{ packageType: '单次', price: 599, quantity: 9 }]
  const visa = { id: 7, statusid: 2, statusremark: '', name: '德国签证', info: '', specs }
  fakeServer(({ path }) => {
    if (path.endsWith('offline')) visa.statusid = 4
    return ok(visa)
  })
  const form = await openVisa()

  specs[0].quantity = 5
  // Awaited because the dialog opens only after the question about booked people is prepared.
  // Confirming earlier would find no question.
  await form.takeOffline()
  form.onConfirmClick()
  await expect.poll(() => form.stage).toBe('offline')
  // The form held 9 until the reload. It keeps numbers as input strings.
  expect(form.form.specs).toEqual([{ packageType: '单次', price: '599', quantity: '5' }])
})

test.each([
  { wasOnSale: true, name: '单次', error: undefined },
  { wasOnSale: true, name: '多次', error: '请填写第1个规格大于0的商品数量' },
  { wasOnSale: false, name: '单次', error: '请填写第1个规格大于0的商品数量' },
])(
  'stock 0 is only valid for a package that was on sale ($wasOnSale, $name)',
  async ({ wasOnSale, name, error }) => {
    const specs = [{ packageType: '单次', price: 599, quantity: 0 }]
    const region = { diqu: 1, diquname: '欧洲', guojia: 2, guojianame: '德国' }
    const supplier = { gongyingshang: '衡木', gongyingshangphone: '1' }
    const visa = { id: 7, statusid: 4, name: '德国签证', info: '加急', imgs: 'a.jpg', specs, wasOnSale }
    // All other required fields are filled, so only the stock can cause an error.
    fakeServer(() => ok({ ...visa, ...region, ...supplier, files: [{ filename: '护照' }] }))
    const form = await openVisa()
    // Renaming to "多次" makes it a package that was never on sale, so stock 0 is refused even
    // though the listing was.
    form.form.specs[0].packageType = name
    expect(form.fieldError()?.text).toBe(error)
  },
)
