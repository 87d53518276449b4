import type { PageHandle } from '@/platform/navigation'
import { holdsWords } from '@/platform/writing'

/** Pages with a form that was to be sent and has not arrived: it may hold choices and pictures alone. */
export const unsentForms = new WeakSet<PageHandle>()

/** Whether somebody may be writing on this page: a login must leave what stands there. */
export const hasUnsentWords = (page: PageHandle): boolean => unsentForms.has(page) || holdsWords(page.el)
