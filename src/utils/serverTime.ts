import * as storage from '@/platform/storage'
import { countOf } from '@/utils/text/counts'

const STORAGE_KEY = 'follow_badge_clock_v1' // named after its first use

/** Smaller differences are ignored: replies have the time in whole seconds, and take a moment to arrive. */
const TOLERANCE_MS = 3000

/** The server's and the phone's time at the same moment, in epoch ms. */
interface Clocks {
  server: number
  client: number
}

/** Synchronizes the clock with the time in a reply, in epoch ms. */
export function noteServerTime(server: number): void {
  if (!(server > 0) || Math.abs(server - serverNow()) < TOLERANCE_MS) return
  storage.setWithFallback(STORAGE_KEY, { server, client: Date.now() } satisfies Clocks)
}

/** The server's time, in epoch ms. The phone's own clock may be wrong by hours or days. */
export function serverNow(): number {
  const clocks = storage.get<Partial<Clocks>>(STORAGE_KEY)
  const [server, client] = [countOf(clocks?.server), countOf(clocks?.client)]
  return server && client ? server + Date.now() - client : Date.now()
}

export const serverDate = (): Date => new Date(serverNow())
