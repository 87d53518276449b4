import type { OwnProduct } from '@/api/products'
import type { TreePath } from '@/components/fields/TreeSheet.vue'

/** Continent and country of a stored product. */
export const regionOf = ({ diqu, diquname, guojia, guojianame }: OwnProduct): TreePath =>
  guojia
    ? [
        { id: diqu, name: diquname },
        { id: guojia, name: guojianame },
      ]
    : []
