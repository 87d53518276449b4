import * as events from '@/platform/events'
import * as storage from '@/platform/storage'
import { logger } from '@/utils/logger'
import { http } from '@/utils/request'
import {
  DEFAULT_MATCH_SETTINGS,
  type MatchSettings,
  type MatchSettingsChange,
  mergeMatchSettings,
} from '#shared/matchSettings'

export * from '#shared/matchSettings'

const KEY = 'card_yu_set'
const PATH = '/open/mine/match/setting'

/** Of the signed-in user. */
const newState = () => ({
  /** What the server has accepted last; null while only the device may know. */
  accepted: null as MatchSettings | null,
  /** The same with what is still on its way. */
  wanted: null as MatchSettings | null,
  /** What has been changed since the last write began. */
  unsent: null as MatchSettingsChange | null,
  saving: null as Promise<void> | null,
  changes: 0,
})

let state = newState()

events.on('bz:logout', () => (state = newState()))

/** As the user has them, as far as this device knows; null until they have been loaded once. */
export const cachedMatchSettings = (): MatchSettings | null => state.wanted ?? acceptedSettings()

function acceptedSettings(): MatchSettings | null {
  const stored = storage.get(KEY)
  return state.accepted ?? (stored ? mergeMatchSettings(DEFAULT_MATCH_SETTINGS, stored) : null)
}

/** Asks the server. An answer that is older than a change is dropped. */
export async function loadMatchSettings(): Promise<MatchSettings | null> {
  const asked = state
  const { changes } = asked
  const { data } = await http.get<object>(PATH, {}, { silent: true })
  if (asked === state && changes === asked.changes && !asked.saving)
    keep(mergeMatchSettings(DEFAULT_MATCH_SETTINGS, data))
  return cachedMatchSettings()
}

/**
 * Saves a change. Only one write runs at a time; what is changed meanwhile goes with the next one. Rejects when any
 * of it has not been accepted: then none of that holds.
 */
export function changeMatchSettings(change: MatchSettingsChange): Promise<void> {
  const own = state
  own.changes++
  own.wanted = mergeMatchSettings(cachedMatchSettings() ?? DEFAULT_MATCH_SETTINGS, change)
  own.unsent = {
    ...own.unsent,
    ...change,
    priority: { ...own.unsent?.priority, ...change.priority },
    privacy: { ...own.unsent?.privacy, ...change.privacy },
  }
  own.saving ??= saveAll(own).finally(() => Object.assign(own, { wanted: null, unsent: null, saving: null }))
  return own.saving
}

async function saveAll(own: typeof state): Promise<void> {
  while (own.unsent && own === state) {
    const sent = own.unsent
    own.unsent = null
    await http.postJson(PATH, sent, { silent: true })
    if (own === state) keep(mergeMatchSettings(acceptedSettings() ?? DEFAULT_MATCH_SETTINGS, sent))
  }
}

function keep(settings: MatchSettings): void {
  state.accepted = settings
  try {
    storage.set(KEY, settings)
  } catch (error) {
    logger.warn('[匹配设置] 本地保存失败:', error)
  }
}
