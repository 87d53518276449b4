import { defineComponent, type PropType } from 'vue'
import { getMineProfile, type ProfileRecord, type ProfileChange, updateMineProfile } from '@/api/mine'
import * as dialogs from '@/platform/dialogs'
import * as events from '@/platform/events'
import type { FieldError } from '#shared/fieldErrors'
import { logger } from '@/utils/logger'
import { changeUserInfo } from '@/utils/login/session'
import { goBackOr } from '@/utils/page/goBack'
import { withInlineErrors } from '@/utils/request'
import { submitGuardMixin } from '@/utils/form/submitGuardMixin'

/** Below every editor. */
const PROFILE_PAGE = '/pages/mine/edit'
const CLOSE_DELAY_MS = 1500

/** A page that edits the profile, as its frame sees it. */
export interface ProfileEditor extends Omit<InstanceType<typeof profileEditorMixin>, `$${string}`> {}

/**
 * Edits some fields of the user's profile. Only what differs from what is stored is sent, and a profile that arrives
 * late leaves alone what the user has changed meanwhile.
 */
export const profileEditorMixin = defineComponent({
  mixins: [submitGuardMixin],

  data() {
    return {
      /** As it is stored; null until that is known. */
      profile: null as ProfileRecord | null,
      profileFailed: false,
      /** What the user has changed here. */
      touched: {} as ProfileChange,
      /** The page can take the caret. */
      isReady: false,
    }
  },

  computed: {
    self(): ProfileEditor {
      return this as unknown as ProfileEditor
    },

    /** What the page shows. */
    draft(): ProfileChange {
      return { ...this.profile, ...this.touched }
    },

    /** What would be sent. */
    changes(): ProfileChange {
      return changesOf(this.touched, this.profile)
    },

    hasChanges(): boolean {
      return Object.keys(this.changes).length > 0
    },
  },

  onLoad() {
    void this.loadProfile()
  },

  onReady() {
    this.isReady = true
  },

  methods: {
    async loadProfile(): Promise<void> {
      this.profileFailed = false
      try {
        this.profile = (await withInlineErrors(() => getMineProfile())).data
      } catch (error) {
        logger.error('[profile] 加载用户资料失败', error)
        this.profileFailed = true
      }
    },

    reloadForOfflineRetry(): Promise<void> {
      return this.loadProfile()
    },

    touch(change: ProfileChange): void {
      this.touched = { ...this.touched, ...change }
    },

    /** Sends what has changed and goes back; false when that has failed. Without a change it just goes back. */
    async saveProfile(fieldError?: FieldError): Promise<boolean> {
      if (fieldError) this.showFieldError(fieldError)
      else if (this.hasChanges) {
        const store = () => this.store(this.changes, '保存成功')
        const options = { loading: '保存中...', failToast: '保存失败' }
        return Boolean(await this.sendForm('profile-save', undefined, store, options))
      } else if (await this.ensureProfile()) await goBackOr(PROFILE_PAGE)
      return true
    },

    /** Nobody may take an empty page for his profile. */
    async ensureProfile(): Promise<boolean> {
      const options = { key: 'profile-load', loading: '加载中...' }
      if (!this.profile) await this.guardedSubmit(this.loadProfile, options)
      if (!this.profile) dialogs.toast('资料加载失败，请稍后重试')
      return this.profile !== null
    },

    /** What the form has to do when it is sent: afterwards it closes. */
    async store(change: ProfileChange, doneText: string): Promise<true> {
      await updateMineProfile(change)
      this.touch(change)
      updateOtherPages(change)
      dialogs.toast(doneText)
      this.closeFormIn(CLOSE_DELAY_MS, PROFILE_PAGE)
      return true
    },
  },
})

/** For components that belong to such a page. */
export const editorProp = { type: Object as PropType<ProfileEditor>, required: true } as const

/** Other pages show name and face before they have asked the server again. */
function updateOtherPages({ nickname, avatar }: ProfileChange): void {
  if (nickname || avatar) changeUserInfo({ ...(nickname && { nickname }), ...(avatar && { avatar }) })
  events.emit('mine:profile-updated')
}

/** The touched fields that differ from the stored ones, without blanks around their texts. */
function changesOf(touched: ProfileChange, stored: ProfileRecord | null): ProfileChange {
  const trimmed = Object.entries(touched).map(([name, value]) => [
    name,
    typeof value === 'string' ? value.trim() : value,
  ])
  const storedFields = { ...stored } as Record<string, unknown>
  const isChanged = ([name, value]: unknown[]): boolean =>
    JSON.stringify(value) !== JSON.stringify(storedFields[name as string])
  return Object.fromEntries(trimmed.filter(isChanged))
}
