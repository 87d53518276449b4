import { PlatformError } from '../errors'
import { sendXhr } from '../xhr'
import * as files from '../files'

export interface Size {
  width: number
  height: number
}

/** The size of an image in px, after its EXIF rotation, and a path that doesn't taint a canvas. */
export async function imageInfo(src: string): Promise<Size & { path: string }> {
  const path = isSameOrigin(src) ? src : await fetchImage(src)
  return { path, ...(await sizeOf(path)) }
}

/** Doesn't use `decode()`: a large photo has its size long before it is decoded. */
function sizeOf(path: string): Promise<Size> {
  return new Promise((resolve, reject) => {
    const image = new Image()
    image.onload = () => resolve({ width: image.naturalWidth, height: image.naturalHeight })
    image.onerror = () => reject(new PlatformError('imageInfo', 'not a picture'))
    image.src = path
  })
}

function isSameOrigin(src: string): boolean {
  return new URL(src, location.href).origin === location.origin
}

async function fetchImage(url: string): Promise<string> {
  const { status, body } = await sendXhr<Blob>('imageInfo', { url, replyType: 'blob' })
  if (status !== 200) throw new PlatformError('imageInfo', `status ${status}`)
  return files.save(body)
}

export interface Compression {
  /** 0 to 100 */
  quality: number
  /** Maximum size of the result. The aspect ratio is kept. */
  width?: number
  height?: number
  /** The part to keep, in pixels of the original. */
  clip?: { left: number; top: number; width: number; height: number }
  /** WebP is smaller by a quarter. In browsers that can't encode it, the result is a JPEG. */
  type?: 'jpg' | 'webp'
  /** Path of the result, as in `files.save`. */
  to?: string
}

/** Crops and shrinks an image, upright and on a white background. Never enlarges it. */
export async function compressImage(path: string, o: Compression): Promise<string> {
  const image = await loadImage(path, 'compressImage')
  const clip = o.clip ?? { left: 0, top: 0, width: image.naturalWidth, height: image.naturalHeight }
  const scale = Math.min(1, (o.width || Infinity) / clip.width, (o.height || Infinity) / clip.height)
  const width = Math.max(1, Math.round(clip.width * scale))
  const height = Math.max(1, Math.round(clip.height * scale))

  const type = o.type === 'webp' && canEncodeWebp() ? 'webp' : 'jpg'
  const picture = await drawAndEncode(
    { width, height },
    o.quality,
    (context) => context.drawImage(image, clip.left, clip.top, clip.width, clip.height, 0, 0, width, height),
    type,
  )
  return files.save(picture, o.to ?? `photo.${type}`)
}

/** Safari writes a PNG instead. */
function canEncodeWebp(): boolean {
  const canvas = Object.assign(document.createElement('canvas'), { width: 1, height: 1 })
  return canvas.toDataURL('image/webp').startsWith('data:image/webp')
}

/** A small copy of an image, at most `side` px wide and high. Needs little memory and doesn't block the page. */
export async function imageThumbnail(data: Blob, side: number, quality: number): Promise<Blob> {
  const bitmap = await createImageBitmap(data, { resizeWidth: side, resizeQuality: 'medium' })
  const size = fitInto(side, bitmap)
  try {
    return await drawAndEncode(size, quality, (context) =>
      context.drawImage(bitmap, 0, 0, size.width, size.height),
    )
  } finally {
    bitmap.close()
  }
}

/** Scales a size down to at most `side` px per side, never up. */
export function fitInto(side: number, { width, height }: Size): Size {
  const scale = Math.min(1, side / width, side / height)
  return { width: Math.max(1, Math.round(width * scale)), height: Math.max(1, Math.round(height * scale)) }
}

export async function drawAndEncode(
  { width, height }: Size,
  quality: number,
  draw: (context: CanvasRenderingContext2D) => void,
  type: 'jpg' | 'webp' = 'jpg',
): Promise<Blob> {
  const canvas = document.createElement('canvas')
  Object.assign(canvas, { width, height })
  const context = canvas.getContext('2d')!
  context.fillStyle = '#fff' // transparent parts would be black in a JPEG
  context.fillRect(0, 0, width, height)
  context.imageSmoothingQuality = 'high' // avoids aliasing when a photo shrinks a lot
  draw(context)

  const format = type === 'webp' ? 'image/webp' : 'image/jpeg'
  const picture = await new Promise<Blob | null>((done) => canvas.toBlob(done, format, quality / 100))
  if (!picture) throw new PlatformError('compressImage', 'too large')
  return picture
}

export async function loadImage(path: string, operation: string): Promise<HTMLImageElement> {
  const image = new Image()
  image.src = path
  try {
    await image.decode()
  } catch {
    throw new PlatformError(operation, 'not a picture')
  }
  return image
}
