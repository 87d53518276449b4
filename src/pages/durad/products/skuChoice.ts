import type { ProductSku } from '@/api/products'
import { first, type Sent } from './record'

/** A choice as it was sent. */
type SentSku = Sent<ProductSku, 'skuname' | 'packageType' | 'skuitem'>

/** What one chooses, such as the place of departure. */
export interface SpecGroup {
  name: string
  options: string[]
}

type Value = (sku: SentSku) => string

const text = (value: unknown): string => String(value ?? '').trim()

/** What there is to choose of each kind, and where an SKU says it. */
const SPECS: Record<'visa' | 'group', { name: string; of: Value }[]> = {
  visa: [{ name: '套餐类型', of: (sku) => text(first(sku, 'name', 'skuname', 'packageType')) }],
  group: [
    { name: '出发地', of: (sku) => text(first(sku, 'name', 'skuname')) },
    { name: '房间类型', of: (sku) => text(first(sku, 'item', 'skuitem')) },
  ],
}

/** The values of an SKU, in the order of its groups. */
export const specsOf = (kind: keyof typeof SPECS, sku: SentSku): string[] =>
  SPECS[kind].map(({ of }) => of(sku))

export const specGroups = (kind: keyof typeof SPECS, skus: SentSku[]): SpecGroup[] =>
  SPECS[kind].map(({ name, of }) => ({ name, options: [...new Set(skus.map(of))].filter(Boolean) }))

/**
 * The SKU with exactly these values; else one that leaves open what it doesn't name. Undefined when the
 * combination doesn't exist.
 */
export function chosenSku<Given extends SentSku>(
  kind: keyof typeof SPECS,
  skus: Given[],
  chosen: (string | undefined)[],
): Given | undefined {
  const fits = (isOpen: boolean) => (sku: Given) =>
    specsOf(kind, sku).every((value, group) => value === (chosen[group] ?? '') || (isOpen && !value))
  return skus.find(fits(false)) ?? skus.find(fits(true))
}
