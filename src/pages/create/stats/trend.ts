import type { TrendPoint } from '@/api/creator'

/** Size of the plot, in units of the SVG. */
export const PLOT_WIDTH = 584
export const PLOT_HEIGHT = 274

const Y_AXIS_STEPS = 6
const MAX_LABELS = 8

/** Data of a `TrendChart`. */
export interface Trend {
  points: TrendPoint[]
  /** X axis, evenly spaced. */
  labels: string[]
  /** Y axis, from the top. */
  ticks: string[]
  /** SVG path of the line, without its first point. */
  curve: string
  places: Place[]
}

interface Place {
  x: number
  y: number
}

/** Picks at most `MAX_LABELS` evenly spaced entries, including the first and the last one. */
export function sampleEvenly<Entry>(entries: Entry[]): Entry[] {
  const last = entries.length - 1
  if (last < MAX_LABELS) return entries
  return Array.from({ length: MAX_LABELS }, (_, i) => entries[Math.round((i * last) / (MAX_LABELS - 1))])
}

/**
 * Groups the days of a period into at most `MAX_LABELS` points, each with the sum of its days. The groups have the
 * same length, apart from a day in a hundred: a longer one would look like a peak.
 */
function groupDays(report: TrendPoint[]): TrendPoint[][] {
  const { length } = report
  const counts = Array.from({ length: MAX_LABELS }, (_, i) => MAX_LABELS - i)
  const count = counts.find((count) => length % count <= length / 100) ?? 1
  const endOf = (group: number): number => Math.round((group * length) / count)
  return Array.from({ length: length && count }, (_, i) => report.slice(endOf(i), endOf(i + 1)))
}

function sumOfDays(days: TrendPoint[]): TrendPoint {
  const [first, last] = [days[0].dateriqi, days.at(-1)!.dateriqi]
  const num = days.reduce((sum, day) => sum + (day.num || 0), 0)
  return { dateriqi: first === last ? last : `${first}至${last}`, num }
}

/** Each point stands for the days up to it. */
export function overviewTrend(report: TrendPoint[]): Trend {
  const groups = groupDays(report)
  const points = groups.map(sumOfDays)
  const max = points.length ? roundMax(maxCount(points)) : 10
  const places = placesOf(points, max)
  const ticks = Array.from({ length: Y_AXIS_STEPS + 1 }, (_, i) =>
    String(Math.round((max * (Y_AXIS_STEPS - i)) / Y_AXIS_STEPS)),
  )
  return {
    points,
    places,
    ticks,
    labels: groups.map((days) => days.at(-1)!.dateriqi),
    curve: smoothCurve(places),
  }
}

/** Contains all days of the period. */
export function fansTrend(points: TrendPoint[]): Trend {
  const step = roundStep(maxCount(points) / Y_AXIS_STEPS)
  const places = placesOf(points, step * Y_AXIS_STEPS)
  const ticks = Array.from({ length: Y_AXIS_STEPS + 1 }, (_, i) =>
    String(Math.round(step * (Y_AXIS_STEPS - i) * 10) / 10),
  )
  return {
    points,
    places,
    ticks,
    labels: sampleEvenly(points).map(({ dateriqi }) => dateriqi),
    curve: smoothCurve(places),
  }
}

const maxCount = (points: TrendPoint[]): number => Math.max(0, ...points.map(({ num }) => num || 0))

/** End of an axis whose steps are 1, 2, 2.5 (from 25 on), 5 or 10 times a power of ten, and at least 1. */
function roundMax(value: number): number {
  const step = Math.max(value / Y_AXIS_STEPS, 1)
  const power = 10 ** Math.floor(Math.log10(step))
  const factor = [1, 2, 2.5, 5].find((base) => step / power <= base && (base !== 2.5 || power >= 10)) ?? 10
  return Y_AXIS_STEPS * factor * power
}

/** Rounds up to the next round step. */
function roundStep(value: number): number {
  if (value <= 0) return 1
  const power = 10 ** Math.floor(Math.log10(value))
  const factor = [1, 1.5, 2, 2.5, 3, 4, 5, 6, 8].find((base) => value / power <= base + 1e-9) ?? 10
  return factor * power
}

/** Days with a net loss of fans are drawn at 0, where the axis starts. */
function placesOf(points: TrendPoint[], max: number): Place[] {
  const gap = PLOT_WIDTH / Math.max(1, points.length - 1)
  return points.map(({ num }, i) => ({
    x: points.length > 1 ? i * gap : PLOT_WIDTH / 2,
    y: PLOT_HEIGHT * (1 - Math.min(Math.max(num || 0, 0), max) / max),
  }))
}

const pathCommand = (command: string, ...places: Place[]): string =>
  command + places.map(({ x, y }) => `${x.toFixed(1)} ${y.toFixed(1)}`).join(' ')

/** Catmull-Rom spline as Bézier curves. Limited control points keep it inside the plot. */
function smoothCurve(places: Place[]): string {
  if (places.length <= 2)
    return places
      .slice(1)
      .map((place) => pathCommand('L', place))
      .join('')

  const at = (i: number): Place => places[Math.min(Math.max(i, 0), places.length - 1)]
  const controlOffset = (i: number): Place => {
    const maxRise = Math.min(at(i).y, PLOT_HEIGHT - at(i).y)
    const rise = (at(i + 1).y - at(i - 1).y) / 6
    return { x: (at(i + 1).x - at(i - 1).x) / 6, y: Math.min(maxRise, Math.max(-maxRise, rise)) }
  }
  return places
    .slice(1)
    .map((to, i) => {
      const [from, leaving, arriving] = [places[i], controlOffset(i), controlOffset(i + 1)]
      return pathCommand(
        'C',
        { x: from.x + leaving.x, y: from.y + leaving.y },
        { x: to.x - arriving.x, y: to.y - arriving.y },
        to,
      )
    })
    .join('')
}
