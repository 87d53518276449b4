/*
 * Converts search results into the cards that exhibitions, products and activities use elsewhere.
 * Each function first gathers a value from its possible fields, then lets the shared card function
 * format it, and finally sets the fields that the shared function can't know, above all the id.
 */
import type { Id, Product } from '@/api/records'
import {
  type ActivityCard,
  type ActivityItem,
  formatActivityItem,
} from '@/components/activities/activityCard'
import {
  type ExhibitionCard,
  exhibitionCard,
  type ExhibitionRecord,
} from '@/components/exhibitions/exhibitionCard'
import { type ProductCard, productCard } from '@/components/products/productCard'
import { pictureUrl } from './foundPictures'

/** A search result. Different servers send the same value in different fields. */
interface Found {
  postId?: Id
  lordid?: Id
  id?: Id
  name?: string
  title?: string
  imgs?: string
  coverImage?: string
  img?: string
}

/**
 * The shared fields are omitted from the record, so that their looser types from Found apply.
 */
export interface FoundExhibition extends Omit<ExhibitionRecord, keyof Found>, Found {
  exhibitionId?: Id
  participantCount?: number
  nickname?: string
}

export interface FoundExhibitionCard extends ExhibitionCard {
  /** Number of followers, or else the publisher or summary. */
  note: string
}

export function foundExhibition(item: FoundExhibition): FoundExhibitionCard {
  // Text that is no number becomes 0, and the note then falls back to the nickname or summary.
  const followers = Number(item.followCount || item.participantCount) || 0
  // The chosen picture is passed in imgs alone, and the raw ids are cleared because idOf picks the
  // id below.
  const record = { ...item, lordid: undefined, id: undefined, imgs: picturesOf(item), coverImage: '' }
  return {
    ...exhibitionCard(record),
    id: idOf(item, item.exhibitionId),
    name: item.name || item.title || '',
    note: followers ? `${followers}人正在关注` : item.nickname || item.summary || '',
  }
}

export interface FoundProduct extends Omit<Partial<Product>, keyof Found>, Found {
  productId?: Id
  price?: number | string
}

/**
 * Here imgs is preferred to the cover, unlike in picturesOf. The fee is chosen with ??, so a free
 * product keeps its 0 instead of taking the price.
 */
export const foundProduct = (item: FoundProduct, isVisa: boolean): ProductCard => ({
  ...productCard({
    name: item.name || item.title,
    imgs: pictureUrl(item.imgs || item.coverImage || item.img),
    fee: Number(item.fee ?? item.price),
    yishou: item.yishou ?? item.sales,
  }),
  id: idOf(item, item.productId),
  isVisa,
})

export interface FoundActivity extends Omit<ActivityItem, keyof Found>, Found {
  activityId?: Id
}

/**
 * The id is set after the spread, so it replaces the one from the formatted item.
 */
export const foundActivity = (item: FoundActivity): ActivityCard => ({
  ...formatActivityItem({ ...item, id: undefined, coverImage: picturesOf(item) }),
  id: idOf(item, item.activityId),
})

/**
 * Takes the first id that is neither empty nor 0. The module's own id comes last: { id: 5,
 * exhibitionId: 9 } gives 5.
 */
const idOf = ({ postId, lordid, id }: Found, other?: Id): Id => postId || lordid || id || other || ''

/**
 * Prefers the cover, then the picture list, then the single picture.
 */
const picturesOf = ({ coverImage, imgs, img }: Found): string => pictureUrl(coverImage || imgs || img)
