import { PlatformError } from '../errors'
import { sendXhr } from '../xhr'
import * as files from '../files'

export interface Size {
  width: number
  height: number
}

/** The size of a picture as it is shown, and a path of it that canvases accept. */
export async function imageInfo(src: string): Promise<Size & { path: string }> {
  const path = isSameOrigin(src) ? src : await fetchImage(src)
  return { path, ...(await sizeOf(path)) }
}

/** A large photo tells its size long before it is decoded. */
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
  /** The largest size of the result; its ratio stays. */
  width?: number
  height?: number
  /** The part to take, in the picture's own pixels. */
  clip?: { left: number; top: number; width: number; height: number }
  /** WebP is smaller by a quarter; a browser that can't write it makes a JPEG all the same. */
  type?: 'jpg' | 'webp'
  /** Where to keep the result, as in `files.save`. */
  to?: string
}

/** Cuts and shrinks a picture, upright and on white; it never enlarges. */
export async function compressImage(path: string, o: Compression): Promise<string> {
  const image = await loadImage(path, 'compressImage')
  const clip = o.clip ?? { left: 0, top: 0, width: image.naturalWidth, height: image.naturalHeight }
  const scale = Math.min(1, (o.width || Infinity) / clip.width, (o.height || Infinity) / clip.height)
  const width = Math.max(1, Math.round(clip.width * scale))
  const height = Math.max(1, Math.round(clip.height * scale))

  const type = o.type === 'webp' && canEncodeWebp() ? 'webp' : 'jpg'
  const picture = await drawPhoto(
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

/** A small copy of a picture, at most `side` px wide and high. It takes little memory and holds nothing up. */
export async function imageThumbnail(data: Blob, side: number, quality: number): Promise<Blob> {
  const bitmap = await createImageBitmap(data, { resizeWidth: side, resizeQuality: 'medium' })
  const size = fitInto(side, bitmap)
  try {
    return await drawPhoto(size, quality, (context) =>
      context.drawImage(bitmap, 0, 0, size.width, size.height),
    )
  } finally {
    bitmap.close()
  }
}

/** The size of something drawn no larger than `side` px and than it is. */
export function fitInto(side: number, { width, height }: Size): Size {
  const scale = Math.min(1, side / width, side / height)
  return { width: Math.max(1, Math.round(width * scale)), height: Math.max(1, Math.round(height * scale)) }
}

export async function drawPhoto(
  { width, height }: Size,
  quality: number,
  draw: (context: CanvasRenderingContext2D) => void,
  type: 'jpg' | 'webp' = 'jpg',
): Promise<Blob> {
  const canvas = document.createElement('canvas')
  Object.assign(canvas, { width, height })
  const context = canvas.getContext('2d')!
  context.fillStyle = '#fff' // where the picture is transparent, a JPEG would be black
  context.fillRect(0, 0, width, height)
  context.imageSmoothingQuality = 'high' // a photo shrinks to a fifth, and fine lines would flicker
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
