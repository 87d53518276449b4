import { existsSync } from 'node:fs'
import { mkdir, rename } from 'node:fs/promises'
import { join } from 'node:path'
import sharp from 'sharp'
import type { Context } from '../../context'
import { randomToken } from '../secrets'

/** Sizes are rounded up to this, so that a picture has few renditions. */
const STEP_PX = 100
const MAX_PX = 3000

const RESIZABLE = /\.(jpe?g|png|webp)$/

/** The folder of a picture's smaller copies. */
export const renditionsOf = ({ filesDir }: Context, key: string): string => join(filesDir, 'smaller', key)

/** The file to serve for "image/resize,w_300/quality,q_85" (or "h_300"): a smaller copy, made once, or the original. */
export async function renditionOf(context: Context, key: string, process: string): Promise<string> {
  const { filesDir, tempDir } = context
  const original = join(filesDir, key)
  const [, side, size] = /^image\/resize,([wh])_(\d{1,5})\b/.exec(process) ?? []
  if (!side || !RESIZABLE.test(key)) return original

  const pixels = Math.min(MAX_PX, Math.max(1, Math.ceil(Number(size) / STEP_PX)) * STEP_PX)
  const folder = renditionsOf(context, key)
  const path = join(folder, `${side}${pixels}`)
  if (existsSync(path)) return path

  try {
    await Promise.all([mkdir(folder, { recursive: true }), mkdir(tempDir, { recursive: true })])
    const temporary = join(tempDir, randomToken())
    await sharp(original)
      .autoOrient()
      .resize({ [side === 'w' ? 'width' : 'height']: pixels, withoutEnlargement: true })
      .toFormat(key.endsWith('png') ? 'png' : key.endsWith('webp') ? 'webp' : 'jpeg', { quality: 85 })
      .toFile(temporary)
    await rename(temporary, path)
    return path
  } catch {
    return original // not a picture that can be read here
  }
}

let cover: Promise<Buffer> | undefined

/** What a video shows until somebody gives it a cover. */
export const blankCover = (): Promise<Buffer> => (cover ??= drawCover())

const drawCover = (): Promise<Buffer> =>
  sharp(
    Buffer.from(`<svg xmlns="http://www.w3.org/2000/svg" width="540" height="720">
      <defs><linearGradient id="g" x2="1" y2="1"><stop stop-color="#16324f"/><stop offset="1" stop-color="#0052ff"/></linearGradient></defs>
      <rect width="540" height="720" fill="url(#g)"/>
      <circle cx="270" cy="360" r="64" fill="#fff" fill-opacity=".2"/><path d="M250 325v70l58-35z" fill="#fff"/></svg>`),
  )
    .jpeg()
    .toBuffer()
