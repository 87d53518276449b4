import { auth } from '@/utils/auth'
import { http } from '@/utils/request'

const PAUSE_MS = 5000
const MEMORY_LIMIT = 200

const recordedAt = new Map<string, number>()

/** Notes on the server that the signed-in user has opened a piece of content. Never fails, never waits. */
export function recordView(
  lordId: number | string | null | undefined,
  typeid: number | string | null | undefined,
  isPreview = false,
): void {
  if (isPreview || !auth.isLoggedIn() || typeid == null || typeid === '') return

  const view = { lordid: Number(lordId), typeid: Number(typeid) }
  if (!view.lordid || !Number.isFinite(view.typeid)) return

  const key = `${view.typeid}:${view.lordid}`
  if (Date.now() - (recordedAt.get(key) ?? 0) < PAUSE_MS) return

  if (recordedAt.size > MEMORY_LIMIT) recordedAt.clear()
  recordedAt.set(key, Date.now())
  http.post('/open/interaction/view/add', view, { silent: true, background: true }).catch(() => {}) // a view more or less
}
