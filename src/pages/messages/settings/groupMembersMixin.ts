/*
 * Holds the members of one group and runs the two pickers that invite and remove users.
 * `loadMembers` fills `members`, from which the user's role is derived, and the role decides
 * whether a picker may open. `addMember` and `removeMember` fetch the candidates, and the submit
 * methods send the selection and empty the candidate list on success. After a removal, the host
 * component reloads the group.
 */
import { defineComponent } from 'vue'
import { chatApi, type GroupCandidate, type GroupMember } from '@/api/chat'
import type { Id } from '@/api/records'
import * as dialogs from '@/platform/dialogs'
import { confirmDialogMixin } from '@/utils/form/confirmDialogMixin'
import { logger } from '@/utils/logger'
import { currentUserId } from '@/utils/login/session'
import { showFailure } from '@/utils/request/showFailure'
import type { RequestOptions } from '@/utils/request'
import { submitGuardMixin } from '@/utils/form/submitGuardMixin'
import { GROUP_ROLE } from '#shared/messages'

/**
 * What the component that uses this mixin must provide: `doRemoveMembers` calls it without
 * checking that it exists.
 */
interface GroupHost {
  /** Reloads the members and their number. */
  loadGroup(): Promise<void>
}

/** The members of a group. The owner and administrators can invite and remove users. */
export const groupMembersMixin = defineComponent({
  mixins: [submitGuardMixin, confirmDialogMixin],

  data() {
    return {
      groupId: '',
      members: [] as GroupMember[],
      membersLoading: false,
      membersFailed: false,
      /** Users who can be invited, while the picker is open. */
      addMemberList: [] as GroupCandidate[],
      addLoading: false,
      /** Members who can be removed, while the picker is open. */
      removeMemberList: [] as GroupCandidate[],
      /** Members who were removed since the picker opened. */
      removedIds: [] as Id[],
      removeLoading: false,
    }
  },

  computed: {
    /** Undefined until the members are loaded. */
    myRole(): number | undefined {
      const me = currentUserId()
      // Ids are compared as strings, since a member's id may be a number. Without a logged-in
      // user, no member matches and the role stays undefined.
      return this.members.find(({ userId }) => me && String(userId) === me)?.role
    },

    isOwnerOrAdmin(): boolean {
      // An undefined role counts as no permission, so the members must be loaded before
      // `addMember` or `removeMember` can get past their check.
      return this.myRole === GROUP_ROLE.owner || this.myRole === GROUP_ROLE.admin
    },
  },

  methods: {
    async loadMembers(options?: RequestOptions): Promise<void> {
      this.membersLoading = true
      this.membersFailed = false
      try {
        const { data } = await chatApi.getGroupMembers(this.groupId, options)
        this.members = Array.isArray(data) ? data : []
      } catch (error) {
        logger.error('加载群信息失败:', error)
        // `members` keeps its earlier value, so a failed reload doesn't take away a role that is
        // already known.
        this.membersFailed = true
      } finally {
        this.membersLoading = false
      }
    },

    /** Loads missing members, to know the user's role. If that fails, shows a toast and returns false. */
    async ensureMembers(): Promise<boolean> {
      const options = { key: 'group-members', loading: '加载中...' }
      // `loadMembers` catches its own errors, so success can't be read from the promise; the
      // length of `members` tells it instead.
      if (!this.members.length) await this.guardedSubmit(() => this.loadMembers(), options)
      return this.members.length > 0
    },

    async addMember(): Promise<void> {
      if (!this.isOwnerOrAdmin) return dialogs.toast('只有群主/管理员可以添加成员')
      this.addMemberList = await this._loadCandidates(chatApi.getAddableMembers, '没有可添加的成员')
    },

    async removeMember(): Promise<void> {
      if (!this.isOwnerOrAdmin) return dialogs.toast('只有群主/管理员可以移除成员')
      // Cleared before the new candidates arrive, so that removals from an earlier round don't
      // count for this one.
      this.removedIds = []
      this.removeMemberList = await this._loadCandidates(chatApi.getRemovableMembers, '没有可移除的成员')
    },

    async _loadCandidates(
      load: (groupId: Id) => Promise<{ data: GroupCandidate[] | null }>,
      emptyToast: string,
    ): Promise<GroupCandidate[]> {
      const options = { key: 'group-candidates', loading: '加载中...', failToast: '获取失败' }
      const reply = await this.guardedSubmit(() => load(this.groupId), options)
      // The toast is only for a reply without candidates. If no reply came back, the caller just
      // gets an empty list.
      if (reply && !reply.data?.length) dialogs.toast(emptyToast)
      return reply?.data ?? []
    },

    async findAddable(keyword: string): Promise<GroupCandidate[]> {
      // Has no guard or toast of its own: a rejection reaches the caller.
      return (await chatApi.getAddableMembers(this.groupId, keyword)).data
    },

    async findRemovable(keyword: string): Promise<GroupCandidate[]> {
      return (await chatApi.getRemovableMembers(this.groupId, keyword)).data
    },

    async submitAddMembers(ids: Id[]): Promise<void> {
      if (this.addLoading) return

      this.addLoading = true
      const invite = async (clientId: string): Promise<void> => {
        // The ids travel as one text: 3 and 8 become "3,8".
        await chatApi.addGroupMembers(this.groupId, ids.join(','), clientId)
        // Runs only after the server has accepted the request, so after a failure the candidates
        // are still there for another try.
        this.addMemberList = []
        dialogs.toast('入群邀请已发送')
      }
      await this.sendForm('group-add', undefined, invite, { loading: '', failToast: '添加失败' })
      this.addLoading = false
    },

    submitRemoveMembers(ids: Id[]): void {
      const content = `确定移除选中的 ${ids.length} 位成员吗？`
      // Nothing is removed until the user confirms; the callback keeps the ids selected at this
      // moment.
      this.openConfirm({ content, confirmText: '移除', confirmColor: '#ff3b30' }, () =>
        this.doRemoveMembers(ids),
      )
    },

    /**
     * Removes members one by one. Each disappears from the picker at once, so a retry after a failure only
     * removes the rest.
     */
    async doRemoveMembers(ids: Id[]): Promise<void> {
      if (this.removeLoading) return

      this.removeLoading = true
      try {
        // One request at a time, and the first failure ends the loop. If 7 fails in 4, 7, 9, then
        // `removedIds` holds 4, and 9 is not requested.
        for (const id of ids) {
          await chatApi.removeGroupMember(this.groupId, id)
          this.removedIds.push(id)
        }
        this.removeMemberList = []
        dialogs.toast('已移除')
      } catch (error) {
        logger.error('移除成员失败:', error)
        showFailure(error, '移除失败')
      } finally {
        this.removeLoading = false
        // Also runs after a failure, because some members may be gone by then. The cast is needed
        // as the mixin's own type doesn't know the host's method.
        void (this as unknown as GroupHost).loadGroup()
      }
    },
  },
})
