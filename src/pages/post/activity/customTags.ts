import * as storage from '@/platform/storage'
import { logger } from '@/utils/logger'

interface ActivityCustomTag {
  /** The type that it belongs to. */
  parentId: number
  name: string
}

const KEY = 'my_activity_custom_tags'

/** The tags that somebody has made up on this phone. */
export function customTags(parentId: number): string[] {
  return stored()
    .filter((tag) => tag?.parentId === parentId)
    .map(({ name }) => name)
}

export function addCustomTag(parentId: number, name: string): void {
  try {
    storage.set(KEY, [...stored(), { parentId, name }])
  } catch (error) {
    logger.warn('[activity] 自定义标签保存失败', error) // it is there until the page closes
  }
}

function stored(): ActivityCustomTag[] {
  const tags = storage.get(KEY)
  return Array.isArray(tags) ? tags : []
}
