/*
 * Filters out previews, guests, unusable ids and recent repeats, then posts the view without
 * making the caller wait.
 */
import { auth } from '@/utils/auth'
import { msSince } from '@/utils/msSince'
import { http } from '@/utils/request'

const THROTTLE_MS = 5000
const MAX_REMEMBERED = 200

const recordedAt = new Map<string, number>()

/** Records on the server that the user has viewed an item. Throttled per item; failures are ignored. */
export function recordView(
  lordId: number | string | null | undefined,
  typeid: number | string | null | undefined,
  isPreview = false,
): void {
  // `typeid` is checked before conversion, because null and '' would both become 0, which passes
  // the finite check below.
  if (isPreview || !auth.isLoggedIn() || typeid == null || typeid === '') return

  const view = { lordid: Number(lordId), typeid: Number(typeid) }
  if (!view.lordid || !Number.isFinite(view.typeid)) return

  const key = `${view.typeid}:${view.lordid}`
  if (msSince(recordedAt.get(key) ?? 0) < THROTTLE_MS) return

  if (recordedAt.size > MAX_REMEMBERED) recordedAt.clear()
  // Set before the reply arrives, so a failed request also counts for the throttle.
  recordedAt.set(key, Date.now())
  http.post('/open/interaction/view/add', view, { silent: true, background: true }).catch(() => {})
}
