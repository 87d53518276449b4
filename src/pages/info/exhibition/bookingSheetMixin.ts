import { defineComponent, type PropType } from 'vue'
import type { ExhibitionFacts } from '@/api/exhibition'
import * as dialogs from '@/platform/dialogs'
import { ID_TYPES } from '@/utils/booking'
import { ensureLogin } from '@/utils/login/loginGuard'
import { submitGuardMixin } from '@/utils/submitGuardMixin'

/** What one books. */
export interface BookedExhibition {
  lordid: number
  title: string
  picture: string
  show: Partial<ExhibitionFacts>
}

/** A form in a sheet over the exhibition's page. Closed without success it keeps what was filled in. */
export const bookingSheetMixin = defineComponent({
  mixins: [submitGuardMixin],

  props: {
    visible: { type: Boolean, required: true },
    exhibition: { type: Object as PropType<BookedExhibition>, required: true },
  },

  emits: {
    'update:visible': (_visible: boolean) => true,
    contact: () => true,
  },

  data() {
    return { idTypes: ID_TYPES }
  },

  methods: {
    close(): void {
      this.$emit('update:visible', false)
    },

    contact(): void {
      this.$emit('contact')
    },

    /** Whether the server has taken it. `fault` says what is still wrong with the form. */
    async sendBooking(
      key: string,
      fault: string,
      send: () => Promise<unknown>,
      success: string,
    ): Promise<boolean> {
      if (!ensureLogin()) return false
      if (fault) {
        dialogs.toast(fault)
        return false
      }

      const reply = await this.guardedSubmit(send, { key, loading: '提交中...' })
      if (!reply) return false
      dialogs.toast(success)
      this.close()
      return true
    },
  },
})
