import type { ProductSku } from '@/api/products'
import { firstFilled, type ServerRecord } from './record'

type SkuRecord = ServerRecord<ProductSku, 'skuname' | 'packageType' | 'skuitem'>

/** A property to choose, such as the place of departure. */
export interface SpecGroup {
  name: string
  options: string[]
}

type ReadSpec = (sku: SkuRecord) => string

const text = (value: unknown): string => String(value ?? '').trim()

/** Properties to choose per kind of product, with the SKU field that holds them. */
const SPECS: Record<'visa' | 'group', { name: string; read: ReadSpec }[]> = {
  visa: [{ name: '套餐类型', read: (sku) => text(firstFilled(sku, 'name', 'skuname', 'packageType')) }],
  group: [
    { name: '出发地', read: (sku) => text(firstFilled(sku, 'name', 'skuname')) },
    { name: '房间类型', read: (sku) => text(firstFilled(sku, 'item', 'skuitem')) },
  ],
}

/** An SKU's value for each `SpecGroup`, in the same order. */
export const specsOf = (kind: keyof typeof SPECS, sku: SkuRecord): string[] =>
  SPECS[kind].map(({ read }) => read(sku))

export const specGroups = (kind: keyof typeof SPECS, skus: SkuRecord[]): SpecGroup[] =>
  SPECS[kind].map(({ name, read }) => ({ name, options: [...new Set(skus.map(read))].filter(Boolean) }))

/** Tells how many of these people would be on the tour's waiting list; "" if all get a seat. */
export function waitingText(sku: Pick<ProductSku, 'seats'> | undefined, people: number): string {
  const seats = sku?.seats ?? Infinity
  if (people <= seats) return ''
  return seats
    ? `正式名额仅剩${seats}个，其余${people - seats}人将进入补位名单`
    : '正式名额已满，预订后进入补位名单'
}

/**
 * The SKU with exactly these values, or else one whose blank fields fit any value. Undefined if the combination doesn't
 * exist.
 */
export function chosenSku<Sku extends SkuRecord>(
  kind: keyof typeof SPECS,
  skus: Sku[],
  chosen: (string | undefined)[],
): Sku | undefined {
  const matches = (allowsBlanks: boolean) => (sku: Sku) =>
    specsOf(kind, sku).every((value, group) => value === (chosen[group] ?? '') || (allowsBlanks && !value))
  return skus.find(matches(false)) ?? skus.find(matches(true))
}
