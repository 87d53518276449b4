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
  /** Names what is ordered: "product_12" */
  name: string
  /** The form's own fields that hold what is typed, each as it is when empty; a list with one empty row. */
  fields: Record<string, unknown>
  /** Whether the server has what was sent under this name. */
  hasArrived(clientId: string): Promise<boolean>
  /** Shows the user what he has ordered. */
  show(): void
  /** There is no second one beside it. */
  isSingle?: boolean
}

/** What the phone keeps of such a form. */
interface StoredOrderDraft {
  typed: Record<string, unknown>
  /** The name under which it was sent; "" when it was not, or when the reply has come. */
  sentAs: string
  at: number
}

export interface OrderDraft {
  /** Sends the form, under the name of an earlier try whose reply was lost: the server takes it once. */
  send<Reply>(clientId: string, send: (clientId: string) => Promise<Reply>): Promise<Reply>
}

/**
 * For an order, a booking or a sign-up: what is typed into it outlives the app for a day, until it has arrived. Call it
 * once the form stands as it begins. Where an earlier one has arrived without a reply, the user is told, and chooses.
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

  /** After a logout nothing is written back. */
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
    const isOnServer = await withFallback(false, hasArrived(clientId)) // without an answer, the server will know the form again
    if (!isOnServer || sentAs !== clientId || !isInFront(page)) return

    const { confirmed, isDismissed } = await dialogs.modal({
      title: '上次提交已成功',
      content: '无需重复提交，可直接查看。',
      confirmText: '去查看',
      cancelText: '另填一份',
      showCancel: !isSingle,
    })
    if (isDismissed) return // who hasn't chosen orders no second time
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
