export interface DanmakuEntry {
  text: string
  /** The second of the video at which it comes. */
  time: number
}

/** A line on its way to the left. When it has gone, the next one takes its place in the list, and its key. */
export interface FlyingDanmaku {
  key: number
  text: string
  /** Its left edge, in px from that of the band. */
  x: number
  /** Estimated, for measuring would stop the film. */
  width: number
  track: number
  fontSize: number
  speed: number
  isDone: boolean
}

export interface DanmakuLook {
  /** Percent of the highest band. */
  area: number
  fontSize: number
  /** In px a step. */
  speed: number
}

const MAX_BAND_PX = 120
const LINE_GAP_PX = 6
const STEP_MS = 33
/** Time that runs on faster than this is a jump. */
const MIN_JUMP_S = 2
/** Against the size of the font. An emoji counts as two letters. */
const NARROW_WIDTH = 0.7
const FIRST_WIDE_CHARACTER = '\u2014'

export const trackHeight = (fontSize: number): number => fontSize + LINE_GAP_PX

export const bandHeight = ({ area, fontSize }: DanmakuLook): number =>
  Math.min(MAX_BAND_PX, Math.max(trackHeight(fontSize), Math.floor((MAX_BAND_PX * area) / 100)))

/** Lets what viewers wrote run over the video, each line at its second and on a track where it covers no other. */
export class DanmakuEngine {
  /** Of the band, in px. */
  width = 375

  private entries: (DanmakuEntry & { isLaunched?: boolean })[] = []
  private syncedTo: number | null = null

  /** `flying` tells by its changes when there is something new to draw. */
  constructor(
    readonly flying: FlyingDanmaku[],
    private readonly style: DanmakuLook,
  ) {}

  load(entries: DanmakuEntry[]): void {
    this.entries = entries.map(({ text, time }) => ({ text, time }))
  }

  reset(): void {
    this.load([])
    this.syncedTo = null
    this.clear()
  }

  /** The film has come to this second: what has become due since the last one begins to fly. */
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

  /** What would have come until this second has been missed. */
  skipTo(time: number): void {
    this.syncedTo = time
  }

  /** Without a free track the text is dropped. */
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

  /** The last line on the track has left a gap behind it. */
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
