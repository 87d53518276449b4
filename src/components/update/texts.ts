const KB = 1024
const MB = 1024 * KB

export function fileSizeText(bytes: number | undefined): string {
  if (bytes === undefined) return '--'
  if (bytes < KB) return `${bytes} B`
  return bytes < MB ? `${(bytes / KB).toFixed(1)} KB` : `${(bytes / MB).toFixed(2)} MB`
}

export function speedText(bytesPerSecond = 0): string {
  return bytesPerSecond < MB
    ? `${Math.round(bytesPerSecond / KB)} KB/s`
    : `${(bytesPerSecond / MB).toFixed(2)} MB/s`
}
