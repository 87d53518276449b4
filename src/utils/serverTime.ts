import * as storage from '@/platform/storage'
import { countOf } from '@/utils/text/counts'

const KEY = 'follow_badge_clock_v1' // as old as the first list that needed it

/** Replies tell whole seconds, and are on their way for a moment. */
const TOLERANCE_MS = 3000

/** The same moment by both clocks, in epoch ms. */
interface Clocks {
  server: number
  client: number
}

/** Every reply tells the server's time, in epoch ms. */
export function noteServerTime(server: number): void {
  if (!(server > 0) || Math.abs(server - serverNow()) < TOLERANCE_MS) return
  storage.setWithFallback(KEY, { server, client: Date.now() } satisfies Clocks)
}

/** The server's time, in epoch ms: a phone's own clock may be hours or days away from it. */
export function serverNow(): number {
  const clocks = storage.get<Partial<Clocks>>(KEY)
  const [server, client] = [countOf(clocks?.server), countOf(clocks?.client)]
  return server && client ? server + Date.now() - client : Date.now()
}

/** The same, for its day or its year. */
export const serverDate = (): Date => new Date(serverNow())
