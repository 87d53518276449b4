import { countOf } from '@/utils/text/counts'

const MANY = 10_000

/** A count over a video: from ten thousand on "1.5万". */
export function formatCount(value: unknown): string {
  const count = Math.trunc(countOf(value))
  return count < MANY ? String(count) : `${(count / MANY).toFixed(1).replace('.0', '')}万`
}
