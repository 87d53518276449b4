import type { ComponentPublicInstance } from 'vue'
import * as navigation from '@/platform/navigation'

/** Whether the component's page is the current one. Always true without a page, as in tests. */
export function isInFront({ $page }: Pick<ComponentPublicInstance, '$page'>): boolean {
  const top = navigation.pages().at(-1)
  return !$page || !top || top === $page
}
