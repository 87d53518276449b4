/*
 * Defines the danmaku settings with their options, and keeps them on the device. Loading starts
 * from the defaults and replaces them with stored values, moved to the nearest option, so the
 * result contains nothing that the options don't offer. Saving and loading don't throw on a full
 * storage or broken JSON.
 */
import * as storage from '@/platform/storage'
import type { DanmakuStyle } from './DanmakuEngine'

const STORAGE_KEY = 'danmaku_settings'

export interface DanmakuSettings extends DanmakuStyle {
  /** In percent. */
  opacity: number
}

interface Stop {
  value: number
  text: string
}

interface DanmakuSetting {
  key: keyof DanmakuSettings
  label: string
  /** Options in ascending order. */
  stops: Stop[]
}

/**
 * Pairs by position: `texts` needs an entry for every value.
 */
const stopsOf = (values: number[], texts: string[]): Stop[] =>
  values.map((value, index) => ({ value, text: texts[index]! }))

const SIZES = ['极小', '较小', '适中', '较大', '极大']

export const DANMAKU_SETTINGS: DanmakuSetting[] = [
  { key: 'area', label: '显示区域', stops: stopsOf([30, 50, 70, 90, 100], SIZES) },
  {
    key: 'opacity',
    label: '不透明度',
    stops: stopsOf([10, 30, 50, 80, 100], ['10%', '30%', '50%', '80%', '100%']),
  },
  { key: 'fontSize', label: '字体大小', stops: stopsOf([12, 16, 20, 26, 32], SIZES) },
  { key: 'speed', label: '弹幕速度', stops: stopsOf([2, 4, 6, 8, 10], ['极慢', '慢', '适中', '快', '极快']) },
]

/**
 * Returns a new object on each call, because callers change it. Its values must be among the
 * options above.
 */
export const defaultSettings = (): DanmakuSettings => ({ area: 70, opacity: 100, fontSize: 16, speed: 2 })

interface Stored {
  enabled: boolean
  values: DanmakuSettings
}

export function saveDanmakuSettings({ enabled, values }: Stored): void {
  // Picks the known fields, so nothing else on the object gets stored.
  const { area, opacity, fontSize, speed } = values
  try {
    storage.set(STORAGE_KEY, JSON.stringify({ enabled, values: { area, opacity, fontSize, speed } }))
  } catch {
    // The storage is full: the settings last until the page closes.
  }
}

/**
 * Loads the settings from this device. Missing values get the default, numbers the nearest option, and anything else
 * the smallest one.
 */
export function loadDanmakuSettings(): Stored {
  const { enabled, values } = readStored()
  const settings = defaultSettings()
  for (const { key, stops } of DANMAKU_SETTINGS)
    if (values?.[key] != null) settings[key] = nearestStop(stops, Number(values[key]))
  // A stored "no" would be truthy; only a real boolean counts.
  return { enabled: typeof enabled === 'boolean' ? enabled : true, values: settings }
}

function readStored(): { enabled?: unknown; values?: Partial<Record<string, unknown>> } {
  try {
    // The last fallback is for a stored "null", which parses without an error.
    return JSON.parse(storage.get<string>(STORAGE_KEY) ?? '{}') ?? {}
  } catch {
    return {}
  }
}

function nearestStop(stops: Stop[], value: number): number {
  const values = stops.map((stop) => stop.value)
  const distance = (stop: number): number => Math.abs(stop - value)
  // The strict comparison keeps the earlier stop on a tie: 23 lies between 20 and 26 and gives 20.
  // With NaN no comparison holds, so the first stop remains.
  return values.reduce((best, stop) => (distance(stop) < distance(best) ? stop : best))
}
