import * as dialogs from './dialogs'
import { request } from './network'
import { origin, restart } from './runtime'

const TIMEOUT_MS = 5000

let isChecking = false

/** For a part of the app that a tap wanted and that could not be loaded. */
export function showChunkLoadError(): void {
  dialogs.toast('打开失败，请稍后重试')
  void offerReloadIfStale()
}

/**
 * To be called when a part of the app could not be loaded. After a new build the server no longer has the parts of
 * this one: the user may open the app anew.
 */
export async function offerReloadIfStale(): Promise<void> {
  if (isChecking || !import.meta.env.PROD) return

  isChecking = true
  try {
    if (await hasNewBuild()) {
      const { confirmed } = await dialogs.modal({
        content: '应用已更新，重新打开后即可继续使用',
        confirmText: '重新打开',
      })
      if (confirmed) restart()
    }
  } finally {
    isChecking = false
  }
}

/** Whether the server's start page names another first script than the running one. */
async function hasNewBuild(): Promise<boolean> {
  const ownScript = new URL(import.meta.url).pathname
  const reply = await request({ url: `${origin}/`, asText: true, timeout: TIMEOUT_MS }).catch(() => null)
  return reply?.status === 200 && !reply.data.includes(ownScript)
}
