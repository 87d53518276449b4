import type { ComponentPublicInstance } from 'vue'
import * as navigation from '@/platform/navigation'

/** Whether the component's page is the one on top. What stands on no page, as in a test, always is. */
export function isInFront({ $page }: Pick<ComponentPublicInstance, '$page'>): boolean {
  const top = navigation.pages().at(-1)
  return !$page || !top || top === $page
}
