/*
 * Combines paging, likes and hiding of posts for lists whose rows are ShownPost objects, and tells
 * the shared mixins which fields to use.
 */
import { defineComponent } from 'vue'
import { blockedAuthorMixin } from '@/components/feed/blockedAuthorMixin'
import { nolikeListMixin } from '@/components/feed/nolikeListMixin'
import { pagedListMixin } from '@/components/list/pagedListMixin'
import { type InteractionKeys, listInteractionMixin } from '@/components/marks/listInteractionMixin'
import type { ShownPost } from './shownPost'

/**
 * The names must match the fields of ShownPost, as likes and favourites are read and written
 * through them.
 */
const INTERACTION_KEYS: InteractionKeys = {
  id: 'lordid',
  liked: 'isLiked',
  likeCount: 'laud',
  collected: 'isCollected',
  collectCount: 'keepnum',
  typeid: 'typeid',
}

/** Infinite list of posts with likes and favourites. */
export const postRowsMixin = defineComponent({
  mixins: [nolikeListMixin, blockedAuthorMixin, listInteractionMixin, pagedListMixin],

  data() {
    return { contentList: [] as ShownPost[] }
  },

  methods: {
    // Must name the data field above.
    pagedListField: () => 'contentList',

    interactionKeys: () => INTERACTION_KEYS,
  },
})
