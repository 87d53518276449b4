import * as events from '@/platform/events'
import * as storage from '@/platform/storage'
import { logger } from '@/utils/logger'
import { hasOwnerLoggedOut } from '@/utils/login/accountSwitch'

export interface IdSet {
  /** Oldest first. */
  all(): Set<string>
  add(id: string): void
  delete(id: string): void
  clear(): void
}

/**
 * A persistent set of content ids for the signed-in user, loaded on first use. Storage keeps the newest `limit`
 * ids; memory keeps all, even if storing fails.
 */
export function createIdSet(key: string, limit: number, tag: string): IdSet {
  let ids: Set<string> | null = null
  events.on('bz:logout', () => (ids = null))

  function all(): Set<string> {
    return (ids ??= new Set(load()))
  }

  function load(): string[] {
    try {
      const saved = storage.get(key)
      const list = typeof saved === 'string' && saved.trim().startsWith('[') ? JSON.parse(saved) : saved
      return Array.isArray(list) ? list.filter((id) => id != null && id !== '').map(String) : []
    } catch (error) {
      logger.warn(`${tag} 读取本地记录失败，按空处理`, error)
      return []
    }
  }

  function save(): void {
    try {
      storage.set(key, [...all()].slice(-limit))
    } catch (error) {
      logger.warn(`${tag} 本地记录写入失败（不影响本次操作）`, error)
    }
  }

  return {
    all,

    add(id) {
      if (hasOwnerLoggedOut()) return // a late reply after the logout
      all().add(id)
      save()
    },

    delete(id) {
      all().delete(id)
      save()
    },

    clear() {
      ids = new Set()
      try {
        storage.remove(key)
      } catch (error) {
        logger.warn(`${tag} 本地记录清除失败`, error)
      }
    },
  }
}
