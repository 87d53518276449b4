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

const STORAGE_KEY = 'card_yu_set'
const SETTINGS_PATH = '/open/mine/match/setting'

const newState = () => ({
  /** Settings that the server last sent or saved. Until then null: the stored ones apply. */
  confirmed: null as MatchSettings | null,
  /** Settings including all unsaved changes; null if every change is saved. */
  optimistic: null as MatchSettings | null,
  /** Changes since the current save began. */
  unsent: null as MatchSettingsChange | null,
  saving: null as Promise<void> | null,
  changeCount: 0,
})

let state = newState()

events.on('bz:logout', () => (state = newState()))

/** The settings, including unsaved changes; null until they have been loaded on this device. */
export const cachedMatchSettings = (): MatchSettings | null => state.optimistic ?? confirmedSettings()

function confirmedSettings(): MatchSettings | null {
  const stored = storage.get(STORAGE_KEY)
  return state.confirmed ?? (stored ? mergeMatchSettings(DEFAULT_MATCH_SETTINGS, stored) : null)
}

/** Loads the settings. A reply that is older than a change is dropped. */
export async function loadMatchSettings(): Promise<MatchSettings | null> {
  const session = state
  const { changeCount } = session
  const { data } = await http.get<object>(SETTINGS_PATH, {}, { silent: true })
  if (session === state && changeCount === session.changeCount && !session.saving)
    store(mergeMatchSettings(DEFAULT_MATCH_SETTINGS, data))
  return cachedMatchSettings()
}

/**
 * Saves a change with an optimistic update. Changes during a save are combined into the next one. If a save
 * fails, all unsaved changes are rolled back and the promise rejects.
 */
export function changeMatchSettings(change: MatchSettingsChange): Promise<void> {
  const session = state
  session.changeCount++
  session.optimistic = mergeMatchSettings(cachedMatchSettings() ?? DEFAULT_MATCH_SETTINGS, change)
  session.unsent = {
    ...session.unsent,
    ...change,
    priority: { ...session.unsent?.priority, ...change.priority },
    privacy: { ...session.unsent?.privacy, ...change.privacy },
  }
  session.saving ??= saveAll(session).finally(() =>
    Object.assign(session, { optimistic: null, unsent: null, saving: null }),
  )
  return session.saving
}

async function saveAll(session: typeof state): Promise<void> {
  while (session.unsent && session === state) {
    const sent = session.unsent
    session.unsent = null
    await http.postJson(SETTINGS_PATH, sent, { silent: true })
    if (session === state) store(mergeMatchSettings(confirmedSettings() ?? DEFAULT_MATCH_SETTINGS, sent))
  }
}

function store(settings: MatchSettings): void {
  state.confirmed = settings
  try {
    storage.set(STORAGE_KEY, settings)
  } catch (error) {
    logger.warn('[匹配设置] 本地保存失败:', error)
  }
}
