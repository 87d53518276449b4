/*
 * Drives the engine by hand, without a clock or rendering: `sync` stands for the playback time and
 * `move` for elapsed milliseconds. With the style below, a line moves 2 px per 33 ms across a band
 * of 375 px.
 */
import { expect, test } from 'vitest'
import { DanmakuEngine } from './DanmakuEngine'

const usual = { area: 70, fontSize: 16, speed: 2 }

function engineWith(times: number[]) {
  const engine = new DanmakuEngine([], { ...usual })
  engine.load(times.map((time) => ({ text: `${time}`, time })))
  const shown = () => engine.flying.filter(({ isDone }) => !isDone).map(({ text }) => text)
  return { engine, shown }
}

test.each([
  {
    rule: 'the first sync shows the lines of the last second',
    at: [10],
    shown: ['9.5', '10'],
  },
  { rule: 'continuous playback shows every line', at: [8, 9.4, 10], shown: ['9', '9.5', '10'] },
  { rule: 'a jump forward skips the lines in between', at: [1, 10], shown: ['9.5', '10'] },
  {
    rule: 'a jump back repeats no line',
    at: [10.2, 10.1, 10.3],
    shown: ['9.5', '10'],
  },
])('$rule', ({ at, shown: expected }) => {
  // A first sync at 10 covers the times after 9 up to 10, so the line at exactly 9 is left out.
  const { engine, shown } = engineWith([9, 9.5, 10, 11])
  for (const time of at) engine.sync(time)
  expect(shown()).toEqual(expected)
})

test('drops lines without a free track, and reuses the places of finished ones', () => {
  const { engine, shown } = engineWith([1, 1, 1, 1])
  engine.sync(1)
  // The band is 84 px high and a track 22 px, which leaves room for three; the fourth line is
  // dropped.
  expect(engine.flying.map(({ track }) => track)).toEqual([0, 1, 2])

  engine.launch('too early')
  engine.move(33 * 100) // 200 px
  engine.launch('next')
  expect(shown()).toEqual(['1', '1', '1', 'next'])

  // After 400 px more, the "1" lines are done, but "next" at -25 px is still partly visible.
  engine.move(33 * 200)
  engine.launch('later')
  expect(shown()).toEqual(['later', 'next'])
  expect(engine.flying.map(({ key }) => key)).toEqual([0, 1, 2, 3])
})

test('a long line flies until its end has passed, and no other overlaps it', () => {
  const { engine, shown } = engineWith([])
  const long = '长'.repeat(50)
  for (let track = 0; track < 3; track++) engine.launch(long) // 800 px each
  engine.move(33 * 450) // the first 525 px are past the edge
  engine.launch('too early')
  // The left edge is now at -785 px, 15 px short of the end.
  engine.move(33 * 130)
  expect(shown()).toEqual([long, long, long])
  engine.move(33 * 10)
  expect(shown()).toEqual([])
})
