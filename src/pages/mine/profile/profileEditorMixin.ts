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

const PROFILE_PAGE = '/pages/mine/edit'
const CLOSE_DELAY_MS = 1500

/** An editor page, as its components see it. */
export interface ProfileEditor extends Omit<InstanceType<typeof profileEditorMixin>, `$${string}`> {}

/** Edits fields of the user's profile. Sends only changed fields, and keeps them if the profile loads late. */
export const profileEditorMixin = defineComponent({
  mixins: [submitGuardMixin],

  data() {
    return {
      /** The stored profile; null until it has loaded. */
      profile: null as ProfileRecord | null,
      profileFailed: false,
      /** Fields that the user has edited. */
      touched: {} as ProfileChange,
      /** The page is visible, so its field can take the focus. */
      isReady: false,
    }
  },

  computed: {
    self(): ProfileEditor {
      return this as unknown as ProfileEditor
    },

    /** The profile with the user's edits. */
    draft(): ProfileChange {
      return { ...this.profile, ...this.touched }
    },

    /** Edited fields that differ from the stored profile. */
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

    /**
     * Saves the changes, if any, and closes the page. With a `fieldError`, only shows that. Resolves to false if
     * saving fails.
     */
    async saveProfile(fieldError?: FieldError): Promise<boolean> {
      if (fieldError) this.showFieldError(fieldError)
      else if (this.hasChanges) {
        const store = () => this.store(this.changes, '保存成功')
        const options = { loading: '保存中...', failToast: '保存失败' }
        return Boolean(await this.sendForm('profile-save', undefined, store, options))
      } else if (await this.ensureProfile()) await goBackOr(PROFILE_PAGE)
      return true
    },

    /**
     * Loads a missing profile. If that fails, shows a toast and returns false: closing the page would look like a
     * success.
     */
    async ensureProfile(): Promise<boolean> {
      const options = { key: 'profile-load', loading: '加载中...' }
      if (!this.profile) await this.guardedSubmit(this.loadProfile, options)
      if (!this.profile) dialogs.toast('资料加载失败，请稍后重试')
      return this.profile !== null
    },

    /** Saves a change and closes the page. Call it within `sendForm`. */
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

/** Prop for the components of an editor page. */
export const editorProp = { type: Object as PropType<ProfileEditor>, required: true } as const

/** Updates the cached name and avatar, and makes other pages reload the profile. */
function updateOtherPages({ nickname, avatar }: ProfileChange): void {
  if (nickname || avatar) changeUserInfo({ ...(nickname && { nickname }), ...(avatar && { avatar }) })
  events.emit('mine:profile-updated')
}

/** The edited fields that differ from the stored ones, with trimmed texts. */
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
