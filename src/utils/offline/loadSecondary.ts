import type { ComponentPublicInstance } from 'vue'
import { PlatformError } from '@/platform/errors'
import { logger } from '@/utils/logger'
import { onUnmount } from '@/utils/page/onUnmount'
import { onReconnect } from './onReconnect'

type Owner = Pick<ComponentPublicInstance, '$' | '$page'>
type Load = () => Promise<unknown>

/** Loads to retry, by component. */
const failedLoads = new WeakMap<object, Set<Load>>()

/** Loads secondary content of a page. Fails silently, and retries a load without a reply when the network is back. */
export async function loadSecondary(owner: Owner, load: Load): Promise<void> {
  try {
    await load()
  } catch (error) {
    logger.warn('[page] 附带内容加载失败:', error)
    if (error instanceof PlatformError && !owner.$.isUnmounted) failedLoadsOf(owner).add(load)
  }
}

function failedLoadsOf(owner: Owner): Set<Load> {
  const known = failedLoads.get(owner.$)
  if (known) return known

  const loads = new Set<Load>()
  failedLoads.set(owner.$, loads)
  const retry = (): void => {
    const failed = [...loads]
    loads.clear()
    for (const load of failed) void loadSecondary(owner, load)
  }
  onUnmount(owner, onReconnect(owner, retry))
  return loads
}
