/*
 * Tests the order in which a map picker's answers can arrive: the address of a dragged point, the
 * phone's position and the user's taps. Replies and the position callback are held back and
 * released by hand, so each test fixes one order. What counts is the place that is confirmed or
 * selected in the end.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { expect, test, vi } from 'vitest'
import { fakeServer, deferredReply } from '@/testing/fakeServer'
import { privacy } from '@/utils/privacy'
import PickerMapLocation from './PickerMapLocation.vue'

const POINT = { latitude: 30.2741, longitude: 120.1551 }

// A recommended name wins over the address. Without one the address serves as the name too, and
// without either the coordinates do, with an empty address.
test.each([
  { known: { address: '浙江省杭州市' }, place: { name: '浙江省杭州市', address: '浙江省杭州市' } },
  {
    known: { address: '文三路 9 号', formatted_addresses: { recommend: '西溪展馆' } },
    place: { name: '西溪展馆', address: '文三路 9 号' },
  },
  { known: {}, place: { name: '30.2741, 120.1551', address: '' } },
])('a point that is confirmed at once waits for its address: $place.name', async ({ known, place }) => {
  const address = deferredReply<object>()
  const nothing = { body: { status: 0, data: [] } }
  // Only the address lookup is held back. Other requests get an empty list at once, so they cannot
  // be what the confirmation waits for.
  fakeServer(({ query }) => (query.apiPath === '/ws/geocoder/v1/' ? address.reply : nothing))
  // The confirmed point must come from this centre: `initLocation` has latitude 1, the result
  // 30.2741.
  const MapView = { template: '<i />', methods: { centre: async () => POINT } }
  const props = { visible: true, initLocation: { name: '馆', address: '路', lat: 1, lng: 1 } }
  const sheet = mount(PickerMapLocation, { props, global: { stubs: { MapView } } })
  sheet.findComponent(MapView).vm.$emit('regionChange', { type: 'end' })
  await flushPromises()
  await sheet.get('.foot button').trigger('click')
  // The tap came before the address, so nothing may be emitted yet. The same tap must still lead
  // to one confirmation below, without a second one.
  expect(sheet.emitted('confirm')).toBeUndefined()

  address.give({ body: { status: 0, result: known } })
  await flushPromises()
  expect(sheet.emitted('confirm')).toEqual([[{ ...place, lat: POINT.latitude, lng: POINT.longitude }]])
})

test("a tapped place stays selected when the phone's position arrives later", async () => {
  privacy.markAgreed()
  let locate: PositionCallback = () => {}
  vi.stubGlobal('navigator', {
    ...navigator,
    geolocation: { getCurrentPosition: (done: PositionCallback) => (locate = done) },
  })
  const hall = { title: '西溪展馆', address: '文三路 9 号', location: { lat: 30.2, lng: 120.1 } }
  fakeServer(() => ({ body: { status: 0, data: [hall] } }))
  const props = { visible: true, initLocation: { name: '馆', address: '路', lat: 1, lng: 1 } }
  const sheet = mount(PickerMapLocation, { props, global: { stubs: { MapView: true } } })
  await flushPromises()

  await sheet.get('.locate').trigger('click')
  await sheet.findAll('.place')[1].trigger('click')
  // The position comes after the user has picked the hall. It must not replace the hall's latitude
  // 30.2 with 30.2741.
  locate({ coords: { ...POINT, accuracy: 5 } } as GeolocationPosition)
  await flushPromises()
  await sheet.get('.foot button').trigger('click')
  await flushPromises()
  expect(sheet.emitted('confirm')).toMatchObject([[{ name: '西溪展馆', lat: 30.2 }]])
})

test('relocating works even if the address of a dragged point arrives first', async () => {
  privacy.markAgreed()
  let locate: PositionCallback = () => {}
  vi.stubGlobal('navigator', {
    ...navigator,
    geolocation: { getCurrentPosition: (done: PositionCallback) => (locate = done) },
  })
  const address = deferredReply<object>()
  const nothing = { body: { status: 0, data: [] } }
  fakeServer(({ query }) => (query.apiPath === '/ws/geocoder/v1/' ? address.reply : nothing))
  const MapView = { template: '<i />', methods: { centre: async () => ({ latitude: 1, longitude: 2 }) } }
  const props = { visible: true, initLocation: { name: '馆', address: '路', lat: 1, lng: 1 } }
  const sheet = mount(PickerMapLocation, { props, global: { stubs: { MapView } } })
  sheet.findComponent(MapView).vm.$emit('regionChange', { type: 'end' })
  await flushPromises()

  await sheet.get('.locate').trigger('click')
  // This address belongs to the dragged point, but arrives while the position is still awaited. It
  // must not make the picker ignore the position that follows.
  address.give({ body: { status: 0, result: { address: '文三路 9 号' } } })
  await flushPromises()
  locate({ coords: { ...POINT, accuracy: 5 } } as GeolocationPosition)
  await flushPromises()
  // One digit accepts a difference below 0.05. That allows a slight shift of the position, but not
  // latitude 1 of the start or the dragged point.
  expect(sheet.vm.tempLocationObj?.lat).toBeCloseTo(POINT.latitude, 1)
})
