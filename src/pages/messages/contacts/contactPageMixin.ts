/*
 * Loads a list of contacts page by page and offers a button for each user to chat, follow or
 * unfollow. `pagedListMixin` gets its rows through `loadListPage`, and `actionFor` derives the
 * button from the flags of a row. `changeFollow` sends the request but leaves the rows alone; they
 * change in `applyFollow`, on the "user:follow" event.
 */
import { defineComponent } from 'vue'
import type { Page, User } from '@/api/records'
import { type ListPage, pagedListMixin } from '@/components/list/pagedListMixin'
import { type FollowChange, toggleFollow } from '@/components/marks/toggleMark'
import * as events from '@/platform/events'
import { confirmDialogMixin } from '@/utils/form/confirmDialogMixin'
import { logger } from '@/utils/logger'
import { currentUserId } from '@/utils/login/session'
import { onUnmount } from '@/utils/page/onUnmount'
import { openChat } from '@/utils/page/open'
import { CONTACT_LISTS, type ContactAction, contactAction, type ContactTab } from './contactLists'

const PAGE_SIZE = 20

/** A paginated list of friends, fans or followed users, depending on `currentTab`. */
export const contactPageMixin = defineComponent({
  mixins: [pagedListMixin, confirmDialogMixin],

  data() {
    return {
      currentTab: 'friends' as Exclude<ContactTab, 'pending'>,
      /** The owner of the list; empty for the signed-in user. */
      targetUserId: '',
      list: [] as User[],
      page: 1,
      /** Users whom a running request follows or unfollows. */
      busyIds: new Set<User['userId']>(),
    }
  },

  computed: {
    self(): ContactPage {
      return this as unknown as ContactPage
    },

    // Empty if nobody is signed in and no owner was given; `loadListPage` then returns an empty
    // last page without a request.
    targetListUserId(): string {
      return this.targetUserId || currentUserId()
    },

    emptyTexts(): { text: string; hint: string } {
      const { empty, hint, hintOfOther } = CONTACT_LISTS[this.currentTab]
      return { text: empty, hint: this.targetUserId ? hintOfOther : hint }
    },
  },

  created() {
    onUnmount(this, events.on('user:follow', this.applyFollow))
  },

  onLoad({ userId = '' }) {
    // The friends tab ignores `userId`, so it shows the signed-in user's own friends. The owner
    // must be set before `loadData`, which reads it for the request.
    if (this.currentTab !== 'friends') this.targetUserId = userId
    void this.loadData()
  },

  methods: {
    pagedListField: () => 'list',

    listRowId: (user: unknown) => String((user as User).userId),

    async loadListPage(page: number): Promise<ListPage<User>> {
      if (!this.targetListUserId) {
        logger.warn('[通讯录] userId为空，跳过请求')
        return { rows: [], hasMore: false }
      }
      const { data } = await CONTACT_LISTS[this.currentTab].load(this.targetListUserId, page, PAGE_SIZE)
      const { list = [], hasMore = false } = data ?? ({} as Partial<Page<User>>)
      return { rows: list, hasMore }
    },

    /** Null for the signed-in user. */
    actionFor(user: User): ContactAction | null {
      if (String(user.userId) === currentUserId()) return null
      return contactAction(user, this.currentTab, !this.targetUserId)
    },

    // Only unfollowing asks first. "follow" and "followBack" start at once, and only the latter
    // brings its own toast.
    runAction(user: User): void {
      const action = this.actionFor(user)
      if (action === 'chat') void openChat(user.userId)
      else if (action === 'unfollow') this.askToUnfollow(user)
      else void this.changeFollow(user, action === 'followBack' ? '回关成功' : undefined)
    },

    askToUnfollow(user: User): void {
      const content = `确定取消关注 ${user.nickname || 'TA'}？`
      this.openConfirm({ title: '取消关注', content, confirmText: '取消关注' }, () => this.changeFollow(user))
    },

    async changeFollow(user: User, toast?: string): Promise<void> {
      this.busyIds.add(user.userId)
      // The second argument is true only while the button says "unfollow", so "follow" and
      // "followBack" both pass false.
      await toggleFollow(user.userId, this.actionFor(user) === 'unfollow', toast)
      this.busyIds.delete(user.userId)
    },

    /** A user was followed or unfollowed, here or on another page. */
    applyFollow({ userId, follows }: FollowChange): void {
      // Users who have exchanged cards stay friends.
      if (this.currentTab === 'friends') return void this.revalidateList()
      // In someone else's list the row stays, since that person still follows the user; only its
      // flags change below.
      if (!follows && this.currentTab === 'following' && !this.targetUserId)
        return this.removeListRows(userId)

      const isListed = this.list.some((user) => String(user.userId) === userId)
      this.changeListRows((users: User[]) => {
        const user = users.find((one) => String(one.userId) === userId)
        // Following a user with `isFollowed` makes them mutual, which turns "followBack" into
        // "chat" among one's fans. Unfollowing always ends it.
        if (user) Object.assign(user, { isFollowing: follows, isMutual: follows && user.isFollowed })
      })
      // A newly followed user without a row may belong in this list, but the event has only the
      // id, so the rows must come from the server.
      if (follows && !isListed) void this.revalidateList()
    },
  },
})

export type ContactPage = InstanceType<typeof contactPageMixin>
