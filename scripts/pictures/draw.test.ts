import { expect, test } from 'vitest'
import { pictures } from '../../src/static/pictures.ts'
import { drawPicture } from './draw.ts'

const MB = 1024 * 1024

const FILE_SIGNATURES: Record<string, string> = { png: '\x89PNG', jpg: '\xff\xd8\xff', svg: '<svg ' }

test(
  'every picture has the format of its file name, and all together take less than 4 MB',
  { timeout: 120_000 },
  async () => {
    const files = await Promise.all(
      Object.entries(pictures).map(async ([name, drawing]) => ({
        name,
        file: await drawPicture(name, drawing),
      })),
    )

    const wrong = files.filter(
      ({ name, file }) => !file.toString('latin1', 0, 5).startsWith(FILE_SIGNATURES[name.split('.').pop()!]),
    )
    expect(wrong.map(({ name }) => name)).toEqual([])
    expect(files.reduce((sum, { file }) => sum + file.length, 0)).toBeLessThan(4 * MB)
  },
)
