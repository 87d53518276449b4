/*
 * Checks how a page with `userLocationMixin` gets from a position to its nearby content, and what
 * the button of `LocationDenied` does for each reason in the table. The location and device
 * modules are spied on, and `beforeEach` gives a successful default that single tests override.
 * `Page` is a minimal host whose `onPlaceFound` calls `loadNearbyList`, so the call count shows
 * how often content was loaded.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { beforeEach, expect, test, vi } from 'vitest'
import { defineComponent } from 'vue'
import * as device from '@/platform/device'
import * as dialogs from '@/platform/dialogs'
import * as location from '@/utils/location'
import { networkState } from '@/utils/offline/networkState'
import { privacy } from '@/utils/privacy'
import LocationDenied from './LocationDenied.vue'
import { userLocationMixin } from './userLocationMixin'

// Spying keeps the real code of exports that are not stubbed: `classifyLocationError` still has to
// turn "auth deny" into "permission".
vi.mock('@/utils/location', { spy: true })
vi.mock('@/platform/device', { spy: true })

const SHANGHAI = { latitude: 31.23, longitude: 121.47, accuracy: 20 }
/**
 * The tests compare its total number of calls, so no calls may carry over from one test to the
 * next.
 */
const loadNearbyList = vi.fn()

const Page = defineComponent({
  mixins: [userLocationMixin],
  methods: { placeTag: () => 'test', onPlaceFound: () => loadNearbyList() },
  render: () => null,
})

beforeEach(() => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  vi.spyOn(networkState, 'confirmOffline').mockResolvedValue(false)
  vi.mocked(location.probeLocationAvailability).mockResolvedValue({ ok: true, type: '' })
  vi.mocked(location.getLocation).mockResolvedValue(SHANGHAI)
  vi.mocked(location.reverseGeocode).mockResolvedValue({ province: '上海', city: '上海' })
})

const place = (province: string, city: string) => ({ province, city, latitude: 0, longitude: 0 })

// A city from the geocoder wins. Without one, the IP place is used if the provinces match or the
// geocoder has no province; in the third row 浙江 and 上海 differ, so the city stays empty.
test.each([
  { map: place('浙江', '宁波'), byIp: place('上海', '上海'), names: ['浙江', '宁波'] },
  { map: place('浙江', ''), byIp: place('浙江', '杭州'), names: ['浙江', '杭州'] },
  { map: place('浙江', ''), byIp: place('上海', '上海'), names: ['浙江', ''] },
  { map: place('', ''), byIp: place('上海', '上海'), names: ['上海', '上海'] },
])('the geocoder finds $map and the IP address $byIp: the place is $names', async ({ map, byIp, names }) => {
  vi.mocked(location.reverseGeocode).mockResolvedValue(map)
  vi.mocked(location.getIpLocation).mockResolvedValue(byIp)
  const { vm } = mount(Page)
  await vm.initLocation()
  expect([vm.province, vm.city]).toEqual(names)
  expect([vm.latitude, vm.locating, loadNearbyList.mock.calls.length]).toEqual([SHANGHAI.latitude, false, 1])
})

test('without permission the reason is shown, and the page loads as soon as it is granted', async () => {
  // Receives the listener that the mixin registers in `mounted`, so the stub must be in place
  // before `mount`.
  let allow = () => {}
  vi.mocked(device.onPermissionChange).mockImplementation((_kind, listener) => {
    allow = listener
    return () => {}
  })
  // Fails the first attempt only; the retry gets `SHANGHAI` from `beforeEach`.
  vi.mocked(location.getLocation).mockRejectedValueOnce(new Error('auth deny'))
  const { vm } = mount(Page)
  await vm.initLocation()
  expect([vm.locationDenied, vm.locationDeniedType]).toEqual([true, 'permission'])
  expect(loadNearbyList).not.toHaveBeenCalled()

  allow()
  await flushPromises()
  expect(vm.locationDenied).toBe(false)
  expect(loadNearbyList).toHaveBeenCalledOnce()
  // `locationDenied` is false by now, so a second grant must not load the list again.
  allow()
  await flushPromises()
  expect(loadNearbyList).toHaveBeenCalledOnce()
})

// For "service", "retry" depends on the answer to the dialog; "privacy" leads to the consent page
// instead.
test.each([
  { type: 'unknown', retries: 1 },
  { type: 'elsewhere', retries: 1 },
  { type: 'service', retries: 0 },
  { type: 'service', confirmed: true, retries: 1 },
  { type: 'permission', retries: 1 },
  { type: 'privacy', retries: 0 },
])('the button of "$type" emits "retry" $retries times', async ({ type, confirmed = false, retries }) => {
  const toast = vi.spyOn(dialogs, 'toast').mockImplementation(() => {})
  const goConsent = vi.spyOn(privacy, 'goConsent').mockResolvedValue()
  vi.spyOn(dialogs, 'modal').mockResolvedValue({ confirmed, text: '' })
  vi.mocked(location.isLocationPermissionDenied).mockResolvedValue(true)
  const state = mount(LocationDenied, { props: { type: type as 'unknown' } })
  await state.get('button').trigger('click')
  await flushPromises()
  expect(state.emitted('retry') ?? []).toHaveLength(retries)
  expect(toast).toHaveBeenCalledTimes(type === 'permission' ? 1 : 0)
  expect(goConsent).toHaveBeenCalledTimes(type === 'privacy' ? 1 : 0)
})
