import type { Id } from '@/api/records'
import * as dialogs from '@/platform/dialogs'
import { markNolike } from '@/utils/marks/nolike'
import { http } from '@/utils/request'
import { showFailure } from '@/utils/request/showFailure'

const inFlight = new Set<string>()

/** Marks a post as "not interested", which hides it from lists for good. Resolves to false if this fails. */
export async function dislikePost(lordId: Id): Promise<boolean> {
  const id = String(lordId)
  if (inFlight.has(id)) return false

  inFlight.add(id)
  try {
    await http.post('/open/interaction/nolike', { lordid: lordId })
    markNolike(lordId)
    dialogs.toast('操作成功，将减少此类作品推荐')
    return true
  } catch (error) {
    showFailure(error, '操作失败')
    return false
  } finally {
    inFlight.delete(id)
  }
}
