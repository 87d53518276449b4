import type { PageHandle } from '@/platform/navigation'
import { hasTypedText } from '@/platform/typedText'

/** Pages whose form was submitted without success. Such a form may have no text, only choices and pictures. */
export const unsubmittedForms = new WeakSet<PageHandle>()

/** Whether the page has input that would be lost if the login page replaced it. */
export const hasUnsavedInput = (page: PageHandle): boolean =>
  unsubmittedForms.has(page) || hasTypedText(page.el)
