/*
 * Checks the badge on the card, which joins the distance and the name of a place. A stubbed
 * geolocation puts the user at a fixed point, and places lie a known number of kilometres north of
 * it, so the texts can be compared exactly. Other cases show which part is dropped when props are
 * missing.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { beforeEach, expect, test, vi } from 'vitest'
import { privacy } from '@/utils/privacy'
import LocationMapCard from './LocationMapCard.vue'

/** Outside China, where coordinates aren't converted to GCJ-02. */
const HERE = { latitude: 0.001, longitude: 10, accuracy: 5 }
/**
 * A degree of latitude on a sphere with a radius of 6371 km. Degrees of longitude shrink away from
 * the equator, so `atKm` changes only the latitude.
 */
const KM_PER_DEGREE = 111.195

const atKm = (km: number) => ({ latitude: HERE.latitude + km / KM_PER_DEGREE, longitude: HERE.longitude })

beforeEach(() => {
  privacy.markAgreed()
  const getCurrentPosition = (done: PositionCallback) => done({ coords: HERE } as GeolocationPosition)
  vi.stubGlobal('navigator', { ...navigator, geolocation: { getCurrentPosition } })
})

async function badge(props: object): Promise<string> {
  const card = mount(LocationMapCard, { props: { name: '会展中心', ...props } })
  await flushPromises()
  return card.find('.badge').exists() ? card.get('.badge').text() : ''
}

// One decimal below 10 km, none from there on. The unrounded distance decides: 9.96 gives
// "10.0km", but 10.4 gives "10km".
test.each([
  { km: 0, text: '0.0km | 会展中心' },
  { km: 9.96, text: '10.0km | 会展中心' },
  { km: 10.4, text: '10km | 会展中心' },
  { km: 123.6, text: '124km | 会展中心' },
])('a place $km km away shows $text', async ({ km, text }) => {
  expect(await badge({ ...atKm(km), autoDistance: true })).toBe(text)
})

// A latitude of '0' counts as missing and hides the whole badge, name included.
test.each([
  {
    rule: 'the page passes the distance',
    props: { distance: '3站', autoDistance: true },
    text: '3站 | 会展中心',
  },
  { rule: 'no distance is requested', props: {}, text: '会展中心' },
  { rule: 'coordinates are texts', props: { latitude: '31.2', longitude: '121.5' }, text: '会展中心' },
  { rule: 'the latitude is missing', props: { latitude: '0' }, text: '' },
  { rule: 'the place has no name', props: { name: '' }, text: '' },
])('$rule: "$text"', async ({ props, text }) => {
  expect(await badge({ ...atKm(5), ...props })).toBe(text)
})

test('the distance also shows when the coordinates arrive after mounting', async () => {
  const card = mount(LocationMapCard, { props: { autoDistance: true } })
  // Vue's placeholder for a false `v-if`: without a place the card renders nothing, so the
  // distance has to be worked out when the props change.
  expect(card.html()).toBe('<!--v-if-->')
  await card.setProps({ name: '会展中心', ...atKm(2) })
  await flushPromises()
  expect(card.get('.badge').text()).toBe('2.0km | 会展中心')
})
