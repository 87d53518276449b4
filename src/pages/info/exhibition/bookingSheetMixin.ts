import { defineComponent, type PropType } from 'vue'
import type { ExhibitionFacts } from '@/api/exhibition'
import { FIELD_LIMITS, ID_TYPES } from '#rules/booking'
import { submitGuardMixin } from '@/utils/form/submitGuardMixin'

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
    return { ID_TYPES, FIELD_LIMITS }
  },

  methods: {
    close(): void {
      this.$emit('update:visible', false)
    },

    contact(): void {
      this.$emit('contact')
    },
  },
})
