/*
 * Turns a product record with possibly absent fields into the display data of a card, and opens
 * the page that belongs to a card.
 */
import type { Id, Product } from '@/api/records'
import { openGroupTour, openVisa } from '@/utils/page/open'
import { firstImageUrl } from '@/utils/media/mediaUrl'
import { decodeEntities } from '#shared/htmlEntities'
import { PRODUCT_TYPE } from '#shared/kinds'
import { formatPrice, formatSales } from '@/utils/text/price'

const DEFAULT_COVER = '/static/img/bg01.png'

/** A group tour or visa service as lists show it. */
export interface ProductCard {
  id: Id
  isVisa: boolean
  cover: string
  name: string
  price: string
  sales: string
}

/**
 * `typeid` may be a number or a numeric string; if it is absent, `Number` gives NaN and the card
 * counts as a group tour.
 */
export const productCard = ({ id, typeid, imgs, name, fee, yishou }: Partial<Product>): ProductCard => ({
  id: id ?? '',
  isVisa: Number(typeid) === PRODUCT_TYPE.visa,
  cover: firstImageUrl(imgs, DEFAULT_COVER),
  name: decodeEntities(name ?? ''),
  price: formatPrice(fee),
  sales: formatSales(yishou),
})

/**
 * Does nothing for a card whose record had no id.
 */
export function openProduct({ id, isVisa }: ProductCard): void {
  if (id) void (isVisa ? openVisa(id) : openGroupTour(id))
}
