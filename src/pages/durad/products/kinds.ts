import { ContentType } from '@/api/records'
import { PRODUCT_TYPE } from '#shared/kinds'
import { groupTourUrl, openGroupTour, openVisa, visaUrl } from '@/utils/page/open'

/** Differences between the pages of visa services and of group tours. */
export const PRODUCT_KINDS = {
  visa: {
    key: 'visa',
    title: '签证详情',
    noun: '签证商品',
    typeid: PRODUCT_TYPE.visa,
    contentType: ContentType.visa,
    open: openVisa,
    url: visaUrl,
    choicePage: '/pages/durad/pro_visa_sku',
    orderPage: '/pages/durad/pro_visa_buy',
    notForSale: '该商品暂不可购买',
  },
  group: {
    key: 'group',
    title: '展团详情',
    noun: '展团',
    typeid: PRODUCT_TYPE.groupTour,
    contentType: ContentType.groupTour,
    open: openGroupTour,
    url: groupTourUrl,
    choicePage: '/pages/durad/pro_group_sku',
    orderPage: '/pages/durad/pro_group_buy',
    notForSale: '当前状态不可购买',
  },
} as const

export type ProductKind = (typeof PRODUCT_KINDS)[keyof typeof PRODUCT_KINDS]

/** Both kinds share the page components, but each has its own routes. */
export const kindOfRoute = (route: string): ProductKind =>
  PRODUCT_KINDS[route.startsWith('pages/durad/pro_visa') ? 'visa' : 'group']
