/*
 * Checks the numbers behind the two trend charts and the shortened counts. Most tests build a
 * report of made-up days, pass it to overviewTrend or fansTrend, and compare labels, ticks or the
 * generated SVG path. Both charts share the code for the curve but round their axes differently,
 * so the table of axes has an expectation for each.
 */
import { expect, test } from 'vitest'
import { formatMetric, formatWorkMetric } from './counts'
import { fansTrend, overviewTrend, PLOT_HEIGHT, PLOT_WIDTH } from './trend'

const days = (...counts: number[]) => counts.map((num, i) => ({ dateriqi: `day ${i}`, num }))

// The number of groups is the largest one up to 8 whose remainder is at most a hundredth of the
// length. 30 days give 6 groups of 5, since 8 and 7 leave remainders of 6 and 2. 365 days give 7
// groups, where the remainder of 1 makes a single group 53 days long instead of 52.
test.each([
  { length: 7, ends: [0, 1, 2, 3, 4, 5, 6], first: 'day 0' },
  { length: 15, ends: [2, 5, 8, 11, 14], first: 'day 0至day 2' },
  { length: 30, ends: [4, 9, 14, 19, 24, 29], first: 'day 0至day 4' },
  { length: 180, ends: [29, 59, 89, 119, 149, 179], first: 'day 0至day 29' },
  { length: 365, ends: [51, 103, 155, 208, 260, 312, 364], first: 'day 0至day 51' },
])('over $length days, each point of the overview is the sum of as many days', ({ length, ends, first }) => {
  const { points, labels } = overviewTrend(days(...Array.from({ length }, () => 2)))
  expect(labels).toEqual(ends.map((day) => `day ${day}`))
  expect(points[0].dateriqi).toBe(first)
  // Each day counts 2, so this total shows that no day is lost or counted twice.
  expect(points.reduce((sum, { num }) => sum + num, 0)).toBe(2 * length)
  const sums = points.map(({ num }) => num)
  expect(Math.max(...sums) - Math.min(...sums)).toBeLessThanOrEqual(2)
})

test.each([
  { length: 7, taken: [0, 1, 2, 3, 4, 5, 6] },
  { length: 15, taken: [0, 2, 4, 6, 8, 10, 12, 14] },
  { length: 30, taken: [0, 4, 8, 12, 17, 21, 25, 29] },
  { length: 365, taken: [0, 52, 104, 156, 208, 260, 312, 364] },
])('the curve of fans shows each of $length days, with at most 8 labels', ({ length, taken }) => {
  const labels = taken.map((day) => `day ${day}`)
  expect(fansTrend(days(...Array.from({ length }, (_, i) => i)))).toMatchObject({
    labels,
    points: { length },
  })
})

// For 13 the raw step is 2.17. The overview raises it to 5, as it allows 2.5 only from 25 on,
// while the fans' axis takes 2.5 and ends at 15. An empty overview ends at 10, whose sixths are
// rounded to whole numbers, hence its uneven steps.
test.each([
  { largest: undefined, overview: '10 8 7 5 3 2 0', fans: '6 5 4 3 2 1 0' },
  { largest: 0, overview: '6 5 4 3 2 1 0', fans: '6 5 4 3 2 1 0' },
  { largest: 1, overview: '6 5 4 3 2 1 0', fans: '1.2 1 0.8 0.6 0.4 0.2 0' },
  { largest: 7, overview: '12 10 8 6 4 2 0', fans: '9 7.5 6 4.5 3 1.5 0' },
  { largest: 13, overview: '30 25 20 15 10 5 0', fans: '15 12.5 10 7.5 5 2.5 0' },
  { largest: 130, overview: '150 125 100 75 50 25 0', fans: '150 125 100 75 50 25 0' },
  { largest: 601, overview: '1200 1000 800 600 400 200 0', fans: '900 750 600 450 300 150 0' },
])('the axis for values up to $largest has round steps', ({ largest, overview, fans }) => {
  const report = largest === undefined ? [] : days(0, largest)
  expect(overviewTrend(report).ticks.join(' ')).toBe(overview)
  expect(fansTrend(report).ticks.join(' ')).toBe(fans)
})

test.each([overviewTrend, fansTrend])('the curve never leaves the plot (%o)', (draw) => {
  // 6 is the end of both axes and the loss of 4 is drawn at 0, so the line turns sharply at both
  // edges, where an unlimited spline would overshoot.
  const { curve } = draw(days(0, 6, 0, 6, 6, 0, -4, 2))
  const numbers = curve.match(/-?[\d.]+/g)!.map(Number)
  // The path lists x and y in turn, control points included, so even positions are x and odd ones
  // y.
  const [xs, ys] = [0, 1].map((odd) => numbers.filter((_, i) => i % 2 === odd))
  expect([Math.min(...ys), Math.max(...ys)]).toEqual([0, PLOT_HEIGHT])
  expect(xs.at(-1)).toBe(PLOT_WIDTH)
})

test.each([overviewTrend, fansTrend])('the curve passes through every point (%o)', (draw) => {
  const { curve, places } = draw(days(0, 1, 0, 6, 3))
  // A bend ends with its target point, so its last two numbers are compared. The piece before the
  // first C is empty, because the curve omits its starting point.
  const ends = curve.split('C').map((bend) => bend.split(' ').slice(-2).join(' '))
  expect(ends.slice(1)).toEqual(places.slice(1).map(({ x, y }) => `${x.toFixed(1)} ${y.toFixed(1)}`))
})

// 99,999 is still below the limit for dropping decimals, but 9.9999 rounds to 10.
test.each([
  { count: 9999, period: '9999', work: '9999' },
  { count: 12_500, period: '1.3万', work: '1.3万' },
  { count: 99_999, period: '10万', work: '10万' },
  { count: 123_456, period: '12万', work: '12.3万' },
])('$count is shown as $period, or as $work for a single work', ({ count, period, work }) => {
  expect([formatMetric(count), formatWorkMetric(count)]).toEqual([period, work])
})
