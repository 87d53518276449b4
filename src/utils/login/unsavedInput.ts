import type { PageHandle } from '@/platform/navigation'
import { hasTypedText } from '@/platform/typedText'

/** Pages with a form that was to be sent and has not arrived: it may hold choices and pictures alone. */
export const unsubmittedForms = new WeakSet<PageHandle>()

/** Whether somebody may be writing on this page: a login must leave what stands there. */
export const hasUnsavedInput = (page: PageHandle): boolean =>
  unsubmittedForms.has(page) || hasTypedText(page.el)
