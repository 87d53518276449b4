/*
 * Asks buyers to confirm a refund, sends the request and then updates the order on the page.
 * askRefund builds the question and passes it to confirmOrderAction, which opens the dialog and
 * runs the request under the submit guard once the user agrees.
 */
import { defineComponent } from 'vue'
import { type OrderRecord, orderApi } from '@/api/orders'
import * as dialogs from '@/platform/dialogs'
import { confirmDialogMixin, type ConfirmOptions } from '@/utils/form/confirmDialogMixin'
import { submitGuardMixin } from '@/utils/form/submitGuardMixin'
import { ORDER_STATE } from '#shared/orderStates'
import { REFUND_HOURS } from '#shared/refunds'

const ALERT_COLOR = '#ff4757'

/** Requests refunds for tours and visa services, after a confirmation. */
export const refundMixin = defineComponent({
  mixins: [confirmDialogMixin, submitGuardMixin],

  methods: {
    confirmOrderAction(
      question: ConfirmOptions & { failToast?: string },
      key: string,
      act: () => Promise<void>,
    ): void {
      const { failToast = '操作失败，请稍后重试' } = question
      // The colour comes after the spread, so it overrides one set in the question.
      this.openConfirm({ ...question, confirmColor: ALERT_COLOR }, () =>
        this.guardedSubmit(act, { key, loading: '处理中...', failToast }),
      )
    },

    askRefund(order: OrderRecord, change: (changes: Partial<OrderRecord>) => void): void {
      const question = { ...refundQuestion(order), about: order.productName }
      // The key contains the order's id, which keeps requests for different orders apart.
      this.confirmOrderAction(question, `refund-${order.id}`, async () => {
        await orderApi.askRefund(order.id)
        // Reached only if the server accepted the request. Clearing both flags matters: statusHint
        // checks them before the state and would go on offering a refund.
        change({
          statusId: ORDER_STATE.refunding,
          statusName: '退款审核中',
          isCalledOff: false,
          canRefundLate: false,
        })
        dialogs.toast('退款申请已提交')
      })
    },
  },
})

function refundQuestion({ chuxingTime, canRefundLate }: OrderRecord) {
  // The notice period is mentioned only if there is a travel date and late refunds aren't allowed.
  if (canRefundLate || !chuxingTime)
    return {
      title: '申请退款',
      content: '提交后按退款流程处理，结果会通知您。确定申请退款吗？',
      confirmText: '申请退款',
    }

  const content = `出行日期：${chuxingTime}。按主办方退改规则，出行前${REFUND_HOURS}小时内不可取消。确认后按退款流程处理，确定取消吗？`
  return { title: '取消订单', content, confirmText: '确认取消' }
}
