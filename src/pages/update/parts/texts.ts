/**
 * Formats byte counts and transfer speeds with units of 1024, so 1536 bytes become "1.5KB", but
 * 1536 bytes per second the rounder "2KB/s".
 */
const KB = 1024
const MB = 1024 * KB

export function sizeText(bytes: number): string {
  if (bytes < KB) return `${bytes}B`
  return bytes < MB ? `${(bytes / KB).toFixed(1)}KB` : `${(bytes / MB).toFixed(2)}MB`
}

export function speedText(bytesPerSecond: number): string {
  if (bytesPerSecond < KB) return `${Math.round(bytesPerSecond)}B/s`
  return bytesPerSecond < MB
    ? `${Math.round(bytesPerSecond / KB)}KB/s`
    : `${(bytesPerSecond / MB).toFixed(1)}MB/s`
}
