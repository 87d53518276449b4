/*
 * Checks that damaged or outdated stored settings still load as usable ones.
 */
import { beforeEach, expect, test } from 'vitest'
import * as storage from '@/platform/storage'
import { defaultSettings, loadDanmakuSettings } from './danmakuSettings'

beforeEach(() => localStorage.clear())

// In the last case, 40 is as far from 30 as from 50, and the smaller option wins. "x" is not a
// number and gives the smallest opacity, while null counts as missing.
test.each([
  { stored: null, enabled: true, values: {} },
  { stored: '{"enabled":', enabled: true, values: {} },
  { stored: 'null', enabled: true, values: {} },
  { stored: '{"enabled":"no","values":{"opacity":"x","area":null}}', enabled: true, values: { opacity: 10 } },
  {
    stored: '{"enabled":false,"values":{"area":40,"opacity":60,"fontSize":23,"speed":5}}',
    enabled: false,
    values: { area: 30, opacity: 50, fontSize: 20, speed: 4 },
  },
])('$stored is read as valid settings', ({ stored, enabled, values }) => {
  if (stored) storage.set('danmaku_settings', stored)
  expect(loadDanmakuSettings()).toEqual({ enabled, values: { ...defaultSettings(), ...values } })
})
