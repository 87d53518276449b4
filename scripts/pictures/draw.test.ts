/*
 * Draws the whole collection through `drawPicture`, then checks the first bytes and the total
 * size.
 */
import { expect, test } from 'vitest'
import { pictures } from '../../src/static/pictures.ts'
import { drawPicture } from './draw.ts'

const MB = 1024 * 1024

/**
 * "RIFF" starts a WebP file, which large artwork contains despite its ".png" name.
 */
const FILE_SIGNATURES: Record<string, RegExp> = {
  png: /^(\x89PNG|RIFF)/,
  jpg: /^\xff\xd8\xff/,
  svg: /^<svg /,
}

// Without cached files, each picture must be rasterized, hence the long timeout.
test(
  'every picture has a format that fits its file name, and all together take less than 1.5 MB',
  { timeout: 120_000 },
  async () => {
    const files = await Promise.all(
      Object.entries(pictures).map(async ([name, drawing]) => ({
        name,
        file: await drawPicture(name, drawing),
      })),
    )

    // Latin-1 turns each byte into one character, so patterns such as `\xff` match bytes.
    const wrong = files.filter(
      ({ name, file }) => !FILE_SIGNATURES[name.split('.').pop()!].test(file.toString('latin1', 0, 5)),
    )
    expect(wrong.map(({ name }) => name)).toEqual([])
    expect(files.reduce((sum, { file }) => sum + file.length, 0)).toBeLessThan(1.5 * MB)
  },
)
