const WAN = 10_000

/** "1.3万"; `digits` behind the point at most. */
function inWan(count: number, maxDecimals: number): string {
  if (count < WAN) return String(count)
  const scale = 10 ** maxDecimals
  return `${Math.round((count / WAN) * scale) / scale}万`
}

/** The sum of a period, in a narrow cell: from a hundred thousand on without a digit behind the point. */
export const periodCount = (count = 0): string => inWan(count, count < 10 * WAN ? 1 : 0)

/** The count of one work. */
export const workCount = (count = 0): string => inWan(count, 1)
