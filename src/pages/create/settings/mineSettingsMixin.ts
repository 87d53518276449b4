/*
 * Keeps a page's copy of the account's settings, filled from the server on load and on an offline
 * retry, while saving sends a single setting and leaves that copy untouched.
 */
import { defineComponent } from 'vue'
import { getMineSettings, type MineSettings, updateMineSettings } from '@/api/mine'
import { logger } from '@/utils/logger'

const ALL_ON: MineSettings = {
  followNotify: true,
  interactionNotify: true,
  systemNotify: true,
  notifyEnabled: true,
  personalizedEnabled: true,
}

/** Loads and saves the account's settings. Missing ones count as switched on. */
export const mineSettingsMixin = defineComponent({
  data() {
    return { settings: {} as Partial<MineSettings> }
  },

  onLoad() {
    void this.loadSettings()
  },

  methods: {
    async loadSettings(): Promise<void> {
      try {
        const { data } = await getMineSettings()
        const loaded = { ...ALL_ON, ...data }
        // A repeated load therefore fills only the settings that are still null or undefined.
        for (const name of Object.keys(loaded) as (keyof MineSettings)[]) this.settings[name] ??= loaded[name] // keeps changes made during the request
      } catch (error) {
        // After a failure the settings stay as they were, without the defaults, which are applied
        // only once a reply has come.
        logger.error('获取设置失败:', error)
      }
    },

    reloadForOfflineRetry(): Promise<void> {
      return this.loadSettings()
    },

    saveSetting: (name: keyof MineSettings, isOn: boolean) => updateMineSettings({ [name]: isOn }),
  },
})
