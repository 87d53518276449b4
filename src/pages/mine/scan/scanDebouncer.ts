/** A code that the camera hasn't seen for so long is a new one when it comes again. */
const DEBOUNCE_MS = 2000

/** Tells a code that still lies before the camera, after it was handled, from one that comes anew. */
export class ScanDebouncer {
  private handledText = ''
  private seenAt = 0

  /** For every text that the camera reads. */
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

  /** Time without the camera says nothing about what lies before it. */
  cameraStarts(): void {
    this.seenAt = Date.now()
  }

  /** The code may be handled once more while it lies there. */
  forget(): void {
    this.handledText = ''
  }
}
