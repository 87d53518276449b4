import type { ComponentPublicInstance } from 'vue'
import * as dialogs from '@/platform/dialogs'
import * as storage from '@/platform/storage'
import { localDataOwner } from '@/utils/login/session'
import { removeExpiredOrderDrafts, ORDER_DRAFT_PREFIX } from '@/utils/login/userData'
import { isInFront } from '@/utils/page/isInFront'
import { withFallback } from '@/utils/withTimeout'
import { withDeepDefaults } from './deepDefaults'

type FormPage = Pick<ComponentPublicInstance, '$page' | '$watch'>

interface Options {
  /** Identifies what is ordered: "product_12" */
  name: string
  /** The page's data fields to save, with their empty values. A list has one empty row. */
  fields: Record<string, unknown>
  /** Whether the server has the order that was sent with this `clientId`. */
  hasArrived(clientId: string): Promise<boolean>
  /** Opens the order that has arrived. */
  show(): void
  /** The user can't place another order. */
  isSingle?: boolean
}

interface StoredOrderDraft {
  typed: Record<string, unknown>
  /** Idempotency key of an order that got no reply; otherwise empty. */
  sentAs: string
  at: number
}

export interface OrderDraft {
  /** Sends the order. After a lost reply, the first `clientId` is repeated, so only one order is created. */
  send<Reply>(clientId: string, send: (clientId: string) => Promise<Reply>): Promise<Reply>
}

/**
 * Autosaved draft of an order, a booking or a sign-up, kept for a day at most. Call it when the form has its initial
 * values. If an earlier order has arrived but its reply was lost, the user can view it or place another.
 */
export function keepOrderDraft(page: FormPage, options: Options): OrderDraft {
  const { name, fields, hasArrived, show, isSingle } = options
  const form = page as unknown as Record<string, unknown>
  const currentForm = (): string =>
    JSON.stringify(Object.fromEntries(Object.keys(fields).map((field) => [field, form[field]])))
  const storageKey = (): string => `${ORDER_DRAFT_PREFIX}${name}_${localDataOwner()}`

  removeExpiredOrderDrafts()
  const initialForm = currentForm()
  const stored = localDataOwner() ? storage.get<StoredOrderDraft>(storageKey()) : null
  let sentAs = stored?.sentAs ?? ''
  if (stored) Object.assign(form, withDeepDefaults(stored.typed, fields))
  page.$watch(currentForm, saveDraft)
  if (sentAs) void askIfArrived(sentAs)

  /** Stores nothing after a logout. */
  function saveDraft(): void {
    if (!sentAs && currentForm() === initialForm) storage.remove(storageKey())
    else if (localDataOwner())
      storage.setWithFallback(storageKey(), {
        typed: JSON.parse(currentForm()),
        sentAs,
        at: Date.now(),
      } satisfies StoredOrderDraft)
  }

  async function askIfArrived(clientId: string): Promise<void> {
    // If there is no answer, the repeated `clientId` still prevents a second order.
    const isOnServer = await withFallback(false, hasArrived(clientId))
    if (!isOnServer || sentAs !== clientId || !isInFront(page)) return

    const { confirmed, isDismissed } = await dialogs.modal({
      title: '上次提交已成功',
      content: '无需重复提交，可直接查看。',
      confirmText: '去查看',
      cancelText: '另填一份',
      showCancel: !isSingle,
    })
    if (isDismissed) return // keeps the key, which prevents a second order
    sentAs = ''
    if (confirmed) Object.assign(form, JSON.parse(initialForm))
    saveDraft()
    if (confirmed) show()
  }

  return {
    async send(clientId, send) {
      sentAs ||= clientId
      saveDraft()
      const reply = await send(sentAs)
      sentAs = ''
      storage.remove(storageKey())
      return reply
    },
  }
}
