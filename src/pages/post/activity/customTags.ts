import * as storage from '@/platform/storage'
import { logger } from '@/utils/logger'

interface ActivityCustomTag {
  /** Id of the activity type. */
  parentId: number
  name: string
}

const STORAGE_KEY = 'my_activity_custom_tags'

/** Custom tags of an activity type, stored on the device. */
export function customTags(parentId: number): string[] {
  return stored()
    .filter((tag) => tag?.parentId === parentId)
    .map(({ name }) => name)
}

export function rememberCustomTag(parentId: number, name: string): void {
  try {
    storage.set(STORAGE_KEY, [...stored(), { parentId, name }])
  } catch (error) {
    logger.warn('[activity] 自定义标签保存失败', error) // the tag is missing when the sheet opens again
  }
}

function stored(): ActivityCustomTag[] {
  const tags = storage.get(STORAGE_KEY)
  return Array.isArray(tags) ? tags : []
}
