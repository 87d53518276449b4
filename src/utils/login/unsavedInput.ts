import type { PageHandle } from '@/platform/navigation'
import { hasTypedText } from '@/platform/typedText'

/**
 * Pages with a form that the user has tried to submit, without success yet. It may contain only choices and pictures,
 * which `hasTypedText` ignores.
 */
export const unsubmittedForms = new WeakSet<PageHandle>()

/** Whether the page has input that would be lost if the login page replaced it. */
export const hasUnsavedInput = (page: PageHandle): boolean =>
  unsubmittedForms.has(page) || hasTypedText(page.el)
