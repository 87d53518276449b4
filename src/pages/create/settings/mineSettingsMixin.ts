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
        this.settings = { ...ALL_ON, ...data, ...this.settings } // keeps changes made during the request
      } catch (error) {
        logger.error('获取设置失败:', error)
      }
    },

    reloadForOfflineRetry(): Promise<void> {
      return this.loadSettings()
    },

    saveSetting: (name: keyof MineSettings, isOn: boolean) => updateMineSettings({ [name]: isOn }),
  },
})
