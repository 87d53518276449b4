/*
 * Gives a page the data of a rejected role application. `loadRejectedRole` refreshes the status
 * first, and only if the role was rejected does it load the latest "js" application into
 * `rejected`. The banner in `notice` is computed from that state and stays empty while it is null.
 */
import { defineComponent } from 'vue'
import { VERIFICATION } from '#shared/states'
import { ROLES } from '#shared/verification'
import { verificationStatusMixin } from '../status/verificationStatusMixin'
import { lastApplication } from './lastApplication'
import { pickTextField, rejectionNotice } from './records'

/** For the pages to apply for a role: shows why the last application was rejected, and provides its values. */
export const rejectedRoleMixin = defineComponent({
  mixins: [verificationStatusMixin],

  data() {
    return { rejected: null as { roleType: number; remark: string; reason: string } | null }
  },

  computed: {
    notice(): Partial<ReturnType<typeof rejectionNotice>> {
      return this.rejected ? rejectionNotice(this.rejected.reason) : {}
    },
  },

  methods: {
    async loadRejectedRole(): Promise<void> {
      await this.loadAuthStatus()
      if (this.authStatus.renzhengJs !== VERIFICATION.rejected) return

      const record = await lastApplication('js')
      if (!record) return
      const roleType = Number(record.roleType)
      // A role type without an entry in `ROLES` becomes 0, as does a missing one, which `Number`
      // turns into NaN.
      this.rejected = {
        roleType: ROLES[roleType] ? roleType : 0,
        remark: pickTextField(record, ['remark']),
        reason: pickTextField(record, ['reason']),
      }
    },
  },
})
