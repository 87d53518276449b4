import type { Art, Point } from './art'
import { mix } from './colour'

/** Metres: to the right, up, and away from the viewer. */
export type Spot = readonly [x: number, y: number, z: number]

export interface Camera {
  eye: Spot
  /** Rotation to the right, in degrees. Vertical lines stay vertical. */
  turn?: number
  /** The height of the horizon and the middle, as parts of the picture. */
  horizon?: number
  middle?: number
  /** Zoom: 1 shows about 53° over the picture's width. */
  lens?: number
  /** Colour of the haze, and the distance in metres at which it hides everything. */
  haze?: string
  sight?: number
}

export interface Box {
  at: Spot
  size: Spot
  colour: string
  /** The front, when it isn't the shaded colour. */
  front?: string
}

const NEAR = 0.3

/** A camera that projects 3D shapes into a picture. */
export class Space {
  private readonly focus: number
  private readonly sin: number
  private readonly cos: number

  constructor(
    readonly art: Art,
    private readonly camera: Camera,
  ) {
    this.focus = art.width * (camera.lens ?? 1)
    this.sin = Math.sin(((camera.turn ?? 0) * Math.PI) / 180)
    this.cos = Math.cos(((camera.turn ?? 0) * Math.PI) / 180)
  }

  /** Projects a point in front of the camera. */
  point(spot: Spot): Point {
    return this.project(this.seen(spot))
  }

  /** Pixels per metre at this point. */
  scale(spot: Spot): number {
    return this.focus / Math.max(this.depth(spot), NEAR)
  }

  depth(spot: Spot): number {
    return this.seen(spot)[2]
  }

  hazed(colour: string, spot: Spot): string {
    const { haze, sight = 90 } = this.camera
    return haze ? mix(colour, haze, (Math.max(this.depth(spot), 0) / sight) ** 0.8) : colour
  }

  /** The outline of a flat face, cut off where it would pass behind the viewer. */
  outline(corners: readonly Spot[]): Point[] {
    const seen = corners.map((corner) => this.seen(corner))
    return seen
      .flatMap((corner, i) => {
        const next = seen[(i + 1) % seen.length]
        const kept = corner[2] >= NEAR ? [corner] : []
        if (corner[2] >= NEAR === next[2] >= NEAR) return kept
        const part = (NEAR - corner[2]) / (next[2] - corner[2])
        return [...kept, corner.map((value, axis) => value + (next[axis] - value) * part) as unknown as Spot]
      })
      .map((corner) => this.project(corner))
  }

  face(corners: readonly Spot[], fill: string, opacity?: number): void {
    this.art.polygon(this.outline(corners), fill, { opacity })
  }

  line(from: Spot, to: Spot, colour: string, metres: number): void {
    if (Math.min(this.depth(from), this.depth(to)) < NEAR) return
    const width = Math.max((metres * (this.scale(from) + this.scale(to))) / 2, 0.6)
    this.art.line([this.point(from), this.point(to)], colour, width)
  }

  /** A box with its lower left front corner at `at`; only the sides that can be seen. */
  box({ at: [x, y, z], size: [width, height, length], colour, front }: Box): void {
    const [eyeX, eyeY] = this.camera.eye
    const tint = this.hazed(colour, [x + width / 2, y, z + length / 2])
    const side = (at: number): Spot[] => [
      [at, y, z],
      [at, y, z + length],
      [at, y + height, z + length],
      [at, y + height, z],
    ]
    const level = (at: number): Spot[] => [
      [x, at, z],
      [x + width, at, z],
      [x + width, at, z + length],
      [x, at, z + length],
    ]

    if (eyeX > x + width) this.face(side(x + width), mix(tint, '#14173a', 0.3))
    if (eyeX < x) this.face(side(x), mix(tint, '#14173a', 0.18))
    if (eyeY > y + height) this.face(level(y + height), mix(tint, '#ffffff', 0.35))
    if (eyeY < y) this.face(level(y), mix(tint, '#14173a', 0.4))
    this.face(
      [
        [x, y, z],
        [x + width, y, z],
        [x + width, y + height, z],
        [x, y + height, z],
      ],
      front ?? tint,
    )
  }

  private seen([x, y, z]: Spot): Spot {
    const [eyeX, eyeY, eyeZ] = this.camera.eye
    const [dx, dz] = [x - eyeX, z - eyeZ]
    return [dx * this.cos - dz * this.sin, y - eyeY, dx * this.sin + dz * this.cos]
  }

  private project([x, y, z]: Spot): Point {
    const { horizon = 0.5, middle = 0.5 } = this.camera
    const { width, height } = this.art
    return [width * middle + (x * this.focus) / z, height * horizon - (y * this.focus) / z]
  }
}
