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
  /** What the server has confirmed last; null while only the device may know. */
  confirmed: null as MatchSettings | null,
  /** The same with what is still on its way. */
  optimistic: null as MatchSettings | null,
  /** What has been changed since the last write began. */
  unsent: null as MatchSettingsChange | null,
  saving: null as Promise<void> | null,
  changeCount: 0,
})

let state = newState()

events.on('bz:logout', () => (state = newState()))

/** As the user has them, as far as this device knows; null until they have been loaded once. */
export const cachedMatchSettings = (): MatchSettings | null => state.optimistic ?? confirmedSettings()

function confirmedSettings(): MatchSettings | null {
  const stored = storage.get(KEY)
  return state.confirmed ?? (stored ? mergeMatchSettings(DEFAULT_MATCH_SETTINGS, stored) : null)
}

/** Asks the server. An answer that is older than a change is dropped. */
export async function loadMatchSettings(): Promise<MatchSettings | null> {
  const session = state
  const { changeCount } = session
  const { data } = await http.get<object>(PATH, {}, { silent: true })
  if (session === state && changeCount === session.changeCount && !session.saving)
    store(mergeMatchSettings(DEFAULT_MATCH_SETTINGS, data))
  return cachedMatchSettings()
}

/**
 * Saves a change. Only one write runs at a time; what is changed meanwhile goes with the next one. Rejects when any
 * of it has not been confirmed: then none of that holds.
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
    await http.postJson(PATH, sent, { silent: true })
    if (session === state) store(mergeMatchSettings(confirmedSettings() ?? DEFAULT_MATCH_SETTINGS, sent))
  }
}

function store(settings: MatchSettings): void {
  state.confirmed = settings
  try {
    storage.set(KEY, settings)
  } catch (error) {
    logger.warn('[匹配设置] 本地保存失败:', error)
  }
}
