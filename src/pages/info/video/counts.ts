/*
 * Formats counts and playback times as short labels.
 */
import { countOf } from '@/utils/text/counts'

const TEN_THOUSAND = 10_000

/** "9999", "1.5万" */
export function formatCount(value: unknown): string {
  const count = Math.trunc(countOf(value))
  // 99,999 gives "10.0", which becomes "10万"; 11,500 keeps its decimal as "1.1万".
  return count < TEN_THOUSAND ? String(count) : `${(count / TEN_THOUSAND).toFixed(1).replace('.0', '')}万`
}

/** "01:15" */
export function formatTime(seconds: number): string {
  // NaN and infinite values become 0.
  const whole = Number.isFinite(seconds) ? Math.max(0, Math.floor(seconds)) : 0
  return [Math.floor(whole / 60), whole % 60].map((part) => String(part).padStart(2, '0')).join(':')
}
