import { defineComponent, type PropType } from 'vue'
import type { Page } from '@/api/records'
import { stickyHeaderMixin } from '@/utils/page/stickyHeaderMixin'
import { type HomepageOwner, homepageOwner, type HomepageRecord } from './owner'
import type { TabContent } from './probes'
import { HOMEPAGE_TABS, type HomepageTab, isHomepageTab } from './tabs'

/** The tabs that are hidden while they have nothing to show. */
type OptionalTab = Extract<(typeof HOMEPAGE_TABS)[number], { mayBeEmpty: true }>['key']
type Probes = Record<OptionalTab, () => Promise<TabContent>>

/** What a page brings along to take `homepageMixin`. */
export interface HomepageHost {
  /** Ask whether the optional tabs have anything to show. */
  tabProbes(): Probes
}

/** A homepage as its frame sees it. */
export interface Homepage extends Omit<InstanceType<typeof homepageMixin>, `$${string}`> {}

/** From here on the bar shows in place of the header's buttons. */
const STICKY_THRESHOLD_PX = 50
const MIN_PROBE_INTERVAL_MS = 1000
/** So long the tabs wait for what the probes say, so that none goes away under a finger. */
const MAX_SETTLING_MS = 600

/** Which optional tabs had something to show, by user: the strip then stands at once. */
const knownTabs = new Map<string, Record<OptionalTab, boolean>>()

/** The homepage of a user: who it is, and which tabs there are. `HomepageLayout` shows what it keeps. */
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
      /** The probes have told which tabs there are, or took too long. */
      areTabsSettled: false,
      /** What the probes have brought along for a tab. */
      firstPages: {} as Partial<Record<HomepageTab, Page<any>>>,
      /** What the tabs loaded before this time, in ms, is old. */
      freshSince: 0,
      _lastProbeAt: 0,
      _settlingTimer: undefined as ReturnType<typeof setTimeout> | undefined,
    }
  },

  computed: {
    self(): Homepage {
      return this as unknown as Homepage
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
    /** For the page's `onLoad`, once it knows whose homepage it is. */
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

    /** All optional tabs at first, later those that were empty: a tab that has shown stays. */
    async probeTabs(isFirst: boolean): Promise<void> {
      if (!this.userId || Date.now() - this._lastProbeAt < MIN_PROBE_INTERVAL_MS) return

      this._lastProbeAt = Date.now()
      const probes = Object.entries((this as unknown as HomepageHost).tabProbes()) as [
        OptionalTab,
        Probes[OptionalTab],
      ][]
      const wanted = probes.filter(([key]) => isFirst || !this.shownTabs[key])
      await Promise.all(wanted.map(async ([key, probe]) => this.showTab(key, await probe())))
      this.areTabsSettled = true
      knownTabs.set(this.userId, { ...this.shownTabs })
    },

    showTab(key: OptionalTab, hasContent: TabContent): void {
      if (hasContent !== null) this.shownTabs[key] = hasContent
      if (!this.isTabVisible(this.activeTab)) this.switchTab('lord')
    },
  },
})

/** For components that belong to a homepage. */
export const homepageProp = { type: Object as PropType<Homepage>, required: true } as const
