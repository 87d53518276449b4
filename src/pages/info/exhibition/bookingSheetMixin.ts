/*
 * Gives a booking sheet its visibility, its draft and its way of sending. Opening the sheet
 * creates the draft, and the component that uses the mixin passes its validation error and its
 * request to `sendBooking`. `kind` separates tickets from booths in the draft's name, the form's
 * key and the list of orders. The parent owns `visible`, so closing only emits an event.
 */
import { defineComponent, type PropType } from 'vue'
import { exhibitionApi, type ExhibitionFacts } from '@/api/exhibition'
import { pageUrl } from '@/platform/navigation'
import { BOOKING_LIMITS, ID_TYPES } from '#shared/booking'
import type { FieldError } from '#shared/fieldErrors'
import { keepOrderDraft, type OrderDraft } from '@/utils/form/orderDraft'
import { submitGuardMixin } from '@/utils/form/submitGuardMixin'
import { openPage } from '@/utils/page/open'

export interface ExhibitionToBook {
  lordid: number
  title: string
  picture: string
  show: Partial<ExhibitionFacts>
}

/**
 * Booking form in a sheet over the exhibition's page. Its `fields`, given with their empty values, are
 * autosaved as an order draft until the server has received the booking.
 */
export const bookingSheetMixin = (kind: 'ticket' | 'booth', fields: Record<string, unknown>) =>
  defineComponent({
    mixins: [submitGuardMixin],

    props: {
      visible: { type: Boolean, required: true },
      exhibition: { type: Object as PropType<ExhibitionToBook>, required: true },
    },

    emits: {
      'update:visible': (_visible: boolean) => true,
      contact: () => true,
      /** The server has refused the booking. The exhibition may have other dates. */
      refused: () => true,
    },

    data() {
      return { ID_TYPES, BOOKING_LIMITS, orderDraft: undefined as OrderDraft | undefined }
    },

    computed: {
      showtime(): string {
        return this.exhibition.show.showtime ?? ''
      },
    },

    watch: {
      visible: {
        immediate: true,
        // Runs at creation too, so a sheet that starts out visible also gets its draft. Reopening
        // keeps the existing draft because of `??=`.
        handler(visible: boolean): void {
          if (visible) this.orderDraft ??= this.createOrderDraft()
        },
      },
    },

    methods: {
      createOrderDraft(): OrderDraft {
        // The name holds kind and exhibition, such as "ticket_7", so drafts of different
        // exhibitions stay apart.
        return keepOrderDraft(this, {
          name: `${kind}_${this.exhibition.lordid}`,
          fields,
          hasArrived: (clientId) => exhibitionApi.hasBooked(kind, clientId),
          show: this.openBookings,
        })
      },

      async sendBooking(
        error: FieldError | undefined,
        send: (clientId: string) => Promise<void>,
      ): Promise<void> {
        try {
          // Without `rethrow`, the failure wouldn't reach the catch below and the page wouldn't
          // hear of it.
          await this.sendForm(`book-${kind}`, error, send, { rethrow: true })
        } catch {
          this.$emit('refused')
        }
      },

      openBookings(): void {
        this.close()
        void openPage(pageUrl('/pages/create/orderlist', { type: kind }))
      },

      close(): void {
        this.$emit('update:visible', false)
      },

      contact(): void {
        this.$emit('contact')
      },
    },
  })
