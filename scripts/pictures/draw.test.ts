import { expect, test } from 'vitest'
import { pictures } from '../../src/static/pictures.ts'
import { drawPicture } from './draw.ts'

const MB = 1024 * 1024

/** How a file of each kind begins. */
const beginnings: Record<string, string> = { png: '\x89PNG', jpg: '\xff\xd8\xff', svg: '<svg ' }

test(
  'every picture can be drawn as its name says, and all together stay light',
  { timeout: 120_000 },
  async () => {
    const files = await Promise.all(
      Object.entries(pictures).map(async ([name, drawing]) => ({
        name,
        file: await drawPicture(name, drawing),
      })),
    )

    const wrong = files.filter(
      ({ name, file }) => !file.toString('latin1', 0, 5).startsWith(beginnings[name.split('.').pop()!]),
    )
    expect(wrong.map(({ name }) => name)).toEqual([])
    expect(files.reduce((sum, { file }) => sum + file.length, 0)).toBeLessThan(4 * MB)
  },
)
