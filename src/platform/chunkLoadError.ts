import * as dialogs from './dialogs'
import { request } from './network'
import { origin, restart } from './runtime'

const BUILD_CHECK_TIMEOUT_MS = 5000

let isChecking = false

/** Tells the user that the chunk behind a tap could not be loaded. */
export function showChunkLoadError(): void {
  dialogs.toast('打开失败，请稍后重试')
  void offerReloadIfStale()
}

/**
 * Call this when a chunk could not be loaded. After a deployment the server no longer has the chunks of this
 * build: then a dialog offers to reload the app.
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

/** Whether the server's start page references another entry script than the running one. */
async function hasNewBuild(): Promise<boolean> {
  const ownScript = new URL(import.meta.url).pathname
  const reply = await request({ url: `${origin}/`, asText: true, timeout: BUILD_CHECK_TIMEOUT_MS }).catch(
    () => null,
  )
  return reply?.status === 200 && !reply.data.includes(ownScript)
}
