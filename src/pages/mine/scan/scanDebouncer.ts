/** How long a handled code has to be out of the camera's view to count as new. */
const DEBOUNCE_MS = 2000

/** Debounce for the scanner: a handled code is ignored while it stays in view. */
export class ScanDebouncer {
  private handledText = ''
  private seenAt = 0

  /** Call it for every text that the camera reads. */
  isNew(text: string): boolean {
    if (text !== this.handledText) return true

    const hasReappeared = Date.now() - this.seenAt >= DEBOUNCE_MS
    this.seenAt = Date.now()
    return hasReappeared
  }

  handle(text: string): void {
    this.handledText = text
    this.seenAt = Date.now()
  }

  /** The time while the camera was off doesn't count: the code may still be there. */
  cameraStarts(): void {
    this.seenAt = Date.now()
  }

  /** Lets the last code be handled again at once. */
  forget(): void {
    this.handledText = ''
  }
}
