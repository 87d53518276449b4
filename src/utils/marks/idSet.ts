import * as events from '@/platform/events'
import * as storage from '@/platform/storage'
import { logger } from '@/utils/logger'
import { hasOwnerLoggedOut } from '@/utils/login/accountSwitch'

export interface IdSet {
  /** The ids of this run of the app, oldest first. */
  all(): Set<string>
  add(id: string): void
  delete(id: string): void
  clear(): void
}

/**
 * Post ids that belong to the signed-in user, read from storage on first use. Storage keeps the newest
 * `limit` of them; when it fails, this run of the app still knows them all.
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
      if (hasOwnerLoggedOut()) return // a late reply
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
