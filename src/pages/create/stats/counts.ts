const WAN = 10_000

/** Shortens numbers from 10,000 on: "1.3万". */
function inWan(count: number, maxDecimals: number): string {
  if (count < WAN) return String(count)
  const scale = 10 ** maxDecimals
  return `${Math.round((count / WAN) * scale) / scale}万`
}

/** Shortens a number for a narrow cell: from 100,000 on without decimals. */
export const formatMetric = (count = 0): string => inWan(count, count < 10 * WAN ? 1 : 0)

export const formatWorkMetric = (count = 0): string => inWan(count, 1)
