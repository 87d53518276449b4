import type { ComponentPublicInstance } from 'vue'
import * as events from '@/platform/events'
import type { ConfirmOptions } from '@/utils/form/confirmDialogMixin'
import { isInFront } from '@/utils/page/isInFront'
import { networkState } from './networkState'

/** The fields of pages that count as shown content. */
export const OFFLINE_LIST_FIELDS = [
  'postList',
  'contentList',
  'list',
  'dataList',
  'topicList',
  'bottomTopics',
  'zhanList',
  'cityList',
  'activityList',
  'typeList',
  'rankList',
  'recommendList',
]

/** How pages load, in this order, when they name no way of their own. */
export const OFFLINE_RELOAD_METHODS = [
  'loadList',
  'loadDetail',
  'loadActivity',
  'loadActivityList',
  'loadContentList',
  'loadTopicList',
  'loadZhanList',
  'loadCityList',
  'loadRankList',
  'loadRecommendList',
  'reloadFirstPage',
  'initLocation',
  'initData',
  'initPageData',
  'loadPage',
]

export const NETWORK_SETTINGS_CONFIRM: ConfirmOptions = {
  title: '开启网络',
  content: '请在系统设置中开启网络（无线局域网 / 移动数据）后重试',
  confirmText: '知道了',
  showCancel: false,
}

type Page = Record<string, any>

/** What loads a page's content again; undefined when the page has no such method. */
export function findReload(page: Page): (() => unknown) | undefined {
  if (page.loadData) return () => page.loadData(true)

  const name = OFFLINE_RELOAD_METHODS.find((method) => page[method])
  return name ? () => page[name]() : undefined
}

/**
 * Calls `reload` when the network is back, or when the page comes to the front after that. Covered pages
 * wait: asking for the network is itself a sign of life, so two of them would wake each other without end.
 */
export function onNetworkReturn(
  component: Pick<ComponentPublicInstance, '$page'>,
  reload: () => void,
): () => void {
  const check = (): void => {
    if (!networkState.isOffline() && isInFront(component)) reload()
  }
  const stops = [networkState.subscribeReturn(check), events.on('bz:page-show', check)]
  return () => stops.forEach((stop) => stop())
}
