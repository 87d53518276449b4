import { clear } from './colour'
import { Random } from './random'

export type Point = readonly [x: number, y: number]
type Attributes = Record<string, string | number | undefined>
type Stop = string | readonly [at: number, colour: string]

/** Offsets of the copies that make an edge soft. */
const AROUND = [
  [-1, -0.4],
  [0.4, -1],
  [1, 0.4],
  [-0.4, 1],
  [0, 0],
]

const short = (value: number): string => String(Math.round(value * 10) / 10)

/** An SVG canvas. Each shape covers those drawn before it. */
export class Art {
  readonly random: Random
  private readonly defs: string[] = []
  private readonly known = new Map<string, string>()
  private readonly shapes: string[] = []
  /** While set, everything is drawn in this one colour. */
  private ink = ''

  constructor(
    readonly width: number,
    readonly height: number,
    seed = 1,
  ) {
    this.random = new Random(seed)
  }

  // Shapes

  rect(x: number, y: number, width: number, height: number, fill: string, more: Attributes = {}): void {
    this.shape('rect', { x, y, width, height, fill, ...more })
  }

  ellipse(x: number, y: number, rx: number, ry: number, fill: string, more: Attributes = {}): void {
    this.shape('ellipse', { cx: x, cy: y, rx, ry, fill, ...more })
  }

  circle(x: number, y: number, radius: number, fill: string, more: Attributes = {}): void {
    this.ellipse(x, y, radius, radius, fill, more)
  }

  path(d: string, fill: string, more: Attributes = {}): void {
    this.shape('path', { d, fill, ...more })
  }

  polygon(points: readonly Point[], fill: string, more: Attributes = {}): void {
    if (points.length < 3) return
    this.path('M' + points.map(([x, y]) => `${short(x)} ${short(y)}`).join('L') + 'Z', fill, more)
  }

  /** An open line through the points, with round ends. */
  line(points: readonly Point[], stroke: string, width: number, more: Attributes = {}): void {
    this.stroke('M' + points.map(([x, y]) => `${short(x)} ${short(y)}`).join('L'), stroke, width, more)
  }

  stroke(d: string, stroke: string, width: number, more: Attributes = {}): void {
    this.path(d, 'none', {
      stroke,
      'stroke-width': width,
      'stroke-linecap': 'round',
      'stroke-linejoin': 'round',
      ...more,
    })
  }

  /** Groups everything that `draw` adds, to move, clip, blur or fade it as a whole. */
  group(more: Attributes, draw: () => void): void {
    this.shapes.push(`<g${written(more)}>`)
    draw()
    this.shapes.push('</g>')
  }

  /** A group with its own origin, scale and rotation. */
  at(x: number, y: number, scale: number | Point, draw: () => void, turn = 0): void {
    const [sx, sy] = typeof scale === 'number' ? [scale, scale] : scale
    this.group({ transform: `translate(${x} ${y}) rotate(${turn}) scale(${sx} ${sy})` }, draw)
  }

  /** Soft edges: a few faint copies side by side, far cheaper than a blur. `draw` gets the opacity of one. */
  soft(size: number, draw: (share: number) => void): void {
    for (const [x, y] of AROUND)
      this.group({ transform: `translate(${x * size} ${y * size})` }, () => draw(1 / AROUND.length))
  }

  /** Draws something raised, with a shadow to the lower right. */
  lifted(height: number, draw: () => void): void {
    for (const part of [1.25, 0.95, 0.65, 0.35]) {
      this.group({ transform: `translate(${height * part} ${height * part})`, opacity: 0.12 }, () => {
        this.ink = '#1c1430'
        draw()
        this.ink = ''
      })
    }
    draw()
  }

  // Light

  fill(fill: string, more: Attributes = {}): void {
    this.rect(0, 0, this.width, this.height, fill, more)
  }

  /** A patch of light or mist that fades to nothing at its edge. */
  glow(x: number, y: number, rx: number, ry: number, colour: string, opacity: number): void {
    const fill = this.radial([clear(colour, opacity), [0.4, clear(colour, opacity * 0.45)], clear(colour, 0)])
    this.ellipse(x, y, rx, ry, fill)
  }

  /** A soft shadow on the ground. */
  shadow(x: number, y: number, rx: number, ry: number, opacity = 0.35, colour = '#0b0d26'): void {
    this.glow(x, y, rx, ry, colour, opacity)
  }

  /** Darkens the corners. */
  vignette(opacity = 0.3): void {
    this.fill(
      this.radial(
        [clear('#120f2c', 0), [0.55, clear('#120f2c', 0)], clear('#120f2c', opacity)],
        [0.5, 0.45],
        0.78,
      ),
    )
  }

  // Paint

  /** A gradient over the shape it fills, by default from top to bottom. */
  fade(stops: readonly Stop[], [x, y]: Point = [0, 1]): string {
    return this.define('linearGradient', { x1: 0, y1: 0, x2: x, y2: y }, this.stops(stops))
  }

  radial(stops: readonly Stop[], [x, y]: Point = [0.5, 0.5], radius = 0.5): string {
    return this.define('radialGradient', { cx: x, cy: y, r: radius }, this.stops(stops))
  }

  blur(size: number): string {
    const region = {
      x: '-10%',
      y: '-10%',
      width: '120%',
      height: '120%',
      'color-interpolation-filters': 'sRGB',
    }
    return this.define('filter', region, `<feGaussianBlur stdDeviation="${short(size)}"/>`)
  }

  /** Shows a group only inside this outline. */
  clip(d: string): string {
    return this.define('clipPath', {}, `<path d="${d}"/>`)
  }

  svg(): string {
    const size = `width="${this.width}" height="${this.height}" viewBox="0 0 ${this.width} ${this.height}"`
    return `<svg xmlns="http://www.w3.org/2000/svg" ${size}><defs>${this.defs.join('')}</defs>${this.shapes.join('')}</svg>`
  }

  private stops(stops: readonly Stop[]): string {
    return stops
      .map((stop, i) => (typeof stop === 'string' ? ([i / (stops.length - 1), stop] as const) : stop))
      .map(([at, colour]) => `<stop offset="${at}" stop-color="${colour}"/>`)
      .join('')
  }

  private define(tag: string, attributes: Attributes, content: string): string {
    const source = tag + written(attributes) + content
    let id = this.known.get(source)
    if (!id) {
      id = `d${this.known.size}`
      this.known.set(source, id)
      this.defs.push(`<${tag} id="${id}"${written(attributes)}>${content}</${tag}>`)
    }
    return `url(#${id})`
  }

  private inked(paint: Attributes[string]): Attributes[string] {
    return paint && paint !== 'none' ? this.ink : paint
  }

  private shape(tag: string, attributes: Attributes): void {
    const { opacity, ...rest } = attributes
    // Opacity of the paint needs no layer of its own, unlike that of the shape: ten times faster.
    const see = { 'fill-opacity': opacity, 'stroke-opacity': opacity }
    const plain = { fill: this.inked(rest.fill), stroke: this.inked(rest.stroke) }
    this.shapes.push(`<${tag}${written({ ...rest, ...see, ...(this.ink ? plain : {}) })}/>`)
  }
}

function written(attributes: Attributes): string {
  return Object.entries(attributes)
    .filter(([, value]) => value !== undefined)
    .map(([name, value]) => ` ${name}="${typeof value === 'number' ? Number(value.toFixed(3)) : value}"`)
    .join('')
}
