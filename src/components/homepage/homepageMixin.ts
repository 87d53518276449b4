import { defineComponent, type PropType } from 'vue'
import type { Page } from '@/api/records'
import { stickyHeaderMixin } from '@/utils/page/stickyHeaderMixin'
import { type HomepageOwner, homepageOwner, type HomepageRecord } from './owner'
import type { HasContent } from './probes'
import { HOMEPAGE_TABS, type HomepageTab, isHomepageTab } from './tabs'
import { msSince } from '@/utils/msSince'

/** Tabs that are hidden if they are empty. */
type OptionalTab = Extract<(typeof HOMEPAGE_TABS)[number], { mayBeEmpty: true }>['key']
type Probes = Record<OptionalTab, () => Promise<HasContent>>

/** Methods of the page that the mixin calls. */
export interface HomepageHost {
  /** Requests that tell whether the optional tabs have content. */
  tabProbes(): Probes
}

/** Members of a user's homepage that its components use. */
export interface UserHomepage extends Omit<InstanceType<typeof homepageMixin>, `$${string}`> {}

/** Scroll position from which the sticky bar replaces the header's buttons. */
const STICKY_THRESHOLD_PX = 50
const MIN_PROBE_INTERVAL_MS = 1000
/** The tabs are hidden until the probes reply, so that none disappears under the finger, but at most this long. */
const MAX_SETTLING_MS = 600

/** Visibility of the optional tabs by owner, so that the tabs appear at once on the next visit. */
const knownTabs = new Map<string, Record<OptionalTab, boolean>>()

/** State of a homepage, for `HomepageLayout`: its owner and the visible tabs. */
export const homepageMixin = defineComponent({
  mixins: [
    stickyHeaderMixin({
      header: { style: 'light', background: '#000000' },
      bar: { style: 'dark', background: '#F9F9F9' },
    }),
  ],

  data() {
    return {
      stickyThreshold: STICKY_THRESHOLD_PX,
      userId: '',
      record: null as HomepageRecord | null,
      recordFailed: false,
      activeTab: 'lord' as HomepageTab,
      shownTabs: { zhan: true, pro: true, active: true } as Record<OptionalTab, boolean>,
      /** Until then, the tabs are hidden. */
      areTabsSettled: false,
      /** First pages of lists that the probes have loaded. */
      firstPages: {} as Partial<Record<HomepageTab, Page<any>>>,
      /** Tabs that loaded before this time (epoch ms) are stale. */
      freshSince: 0,
      _lastProbeAt: 0,
      _settlingTimer: undefined as ReturnType<typeof setTimeout> | undefined,
    }
  },

  computed: {
    self(): UserHomepage {
      return this as unknown as UserHomepage
    },

    owner(): HomepageOwner {
      return homepageOwner(this.record ?? {})
    },

    tabs(): { key: HomepageTab; text: string }[] {
      return HOMEPAGE_TABS.filter(({ key }) => this.isTabVisible(key))
    },
  },

  onShow() {
    void this.probeTabs(!this._lastProbeAt)
  },

  beforeUnmount() {
    clearTimeout(this._settlingTimer)
  },

  methods: {
    /** Call this in `onLoad`, once the user is known. */
    beginHomepage(userId: string, tab?: string): void {
      this.userId = userId
      this.activeTab = isHomepageTab(tab) ? tab : 'lord'
      const known = knownTabs.get(userId)
      if (known) this.shownTabs = { ...known }
      this.areTabsSettled = known !== undefined
      this._settlingTimer = setTimeout(() => (this.areTabsSettled = true), MAX_SETTLING_MS)
    },

    onHomepageScroll({ detail: { scrollTop } }: { detail: { scrollTop: number } }): void {
      this.scrollTop = scrollTop
    },

    switchTab(key: HomepageTab): void {
      this.activeTab = key
    },

    isTabVisible(key: HomepageTab): boolean {
      return !(key in this.shownTabs) || this.shownTabs[key as OptionalTab]
    },

    /** Checks all optional tabs at first, later only the hidden ones: a visible tab stays. */
    async probeTabs(isFirst: boolean): Promise<void> {
      if (!this.userId || msSince(this._lastProbeAt) < MIN_PROBE_INTERVAL_MS) return

      this._lastProbeAt = Date.now()
      const probes = Object.entries((this as unknown as HomepageHost).tabProbes()) as [
        OptionalTab,
        Probes[OptionalTab],
      ][]
      const wanted = probes.filter(([key]) => isFirst || !this.shownTabs[key])
      await Promise.all(wanted.map(async ([key, probe]) => this.setTabVisibility(key, await probe())))
      this.areTabsSettled = true
      knownTabs.set(this.userId, { ...this.shownTabs })
    },

    setTabVisibility(key: OptionalTab, hasContent: HasContent): void {
      if (hasContent !== null) this.shownTabs[key] = hasContent
      if (!this.isTabVisible(this.activeTab)) this.switchTab('lord')
    },
  },
})

/** Prop definition for components of a homepage. */
export const homepageProp = { type: Object as PropType<UserHomepage>, required: true } as const
