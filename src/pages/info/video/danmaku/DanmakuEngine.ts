export interface DanmakuEntry {
  text: string
  /** Second of the video at which the line appears. */
  time: number
}

/** A flying line. Object pool: a new line takes the key of a finished one, and so its DOM element. */
export interface FlyingDanmaku {
  key: number
  text: string
  /** Left edge, in px from that of the band. */
  x: number
  /** Estimated, because measuring would make the video stutter. */
  width: number
  track: number
  fontSize: number
  speed: number
  isDone: boolean
}

export interface DanmakuStyle {
  /** Height of the band in percent of its maximum. */
  area: number
  fontSize: number
  /** In px per `STEP_MS`. */
  speed: number
}

const MAX_BAND_PX = 120
const LINE_GAP_PX = 6
const STEP_MS = 33
/** A larger step of the playback time counts as a seek. */
const MIN_JUMP_S = 2
/** Width of a narrow character relative to the font size. An emoji counts as two. */
const NARROW_WIDTH = 0.7
const FIRST_WIDE_CHARACTER = '\u2014'

export const trackHeight = (fontSize: number): number => fontSize + LINE_GAP_PX

export const bandHeight = ({ area, fontSize }: DanmakuStyle): number =>
  Math.min(MAX_BAND_PX, Math.max(trackHeight(fontSize), Math.floor((MAX_BAND_PX * area) / 100)))

/** Danmaku engine with track allocation: starts each due line on a free track, or drops it. */
export class DanmakuEngine {
  /** Width of the band in px. */
  width = 375

  private entries: (DanmakuEntry & { isLaunched?: boolean })[] = []
  private syncedTo: number | null = null

  /** `flying` is a reactive array: a new line triggers rendering. */
  constructor(
    readonly flying: FlyingDanmaku[],
    private readonly style: DanmakuStyle,
  ) {}

  load(entries: DanmakuEntry[]): void {
    this.entries = entries.map(({ text, time }) => ({ text, time }))
  }

  reset(): void {
    this.load([])
    this.syncedTo = null
    this.clear()
  }

  /** Starts the lines due since the last call; after a seek, those of the last second. `time`: playback time. */
  sync(time: number): void {
    const last = this.syncedTo
    const isJump = last === null || time < last || time - last > MIN_JUMP_S
    const from = isJump ? time - 1 : last
    for (const entry of this.entries) {
      if (entry.isLaunched || entry.time <= from || entry.time > time) continue

      entry.isLaunched = true
      this.launch(entry.text)
    }
    this.syncedTo = time
  }

  /** Skips the lines that were due up to `time`. */
  skipTo(time: number): void {
    this.syncedTo = time
  }

  /** Drops the text if no track is free. */
  launch(text: string): void {
    const { fontSize, speed } = this.style
    const count = Math.max(1, Math.floor(bandHeight(this.style) / trackHeight(fontSize)))
    const track = Array.from({ length: count }, (_, index) => index).find((index) =>
      this.isFree(index, 10 * fontSize),
    )
    if (track === undefined) return

    const freeIndex = this.flying.findIndex(({ isDone }) => isDone)
    const index = freeIndex < 0 ? this.flying.length : freeIndex
    this.flying[index] = {
      key: index,
      text,
      x: this.width,
      width: widthOf(text) * fontSize,
      track,
      fontSize,
      speed,
      isDone: false,
    }
  }

  /** Tells whether the last line on the track has left a gap behind it. */
  private isFree(track: number, gap: number): boolean {
    return this.flying.every(
      (line) => line.isDone || line.track !== track || line.x + line.width <= this.width - gap,
    )
  }

  move(ms: number): void {
    for (const line of this.flying) {
      line.x -= (line.speed * ms) / STEP_MS
      line.isDone ||= line.x <= -line.width
    }
  }

  clear(): void {
    for (const line of this.flying) line.isDone = true
  }
}

function widthOf(text: string): number {
  const widths = [...text].map((character) => {
    const isWide = character.length === 1 && character >= FIRST_WIDE_CHARACTER
    return isWide ? 1 : character.length * NARROW_WIDTH
  })
  return widths.reduce((sum, width) => sum + width, 0)
}
