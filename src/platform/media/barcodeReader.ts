import {
  prepareZXingModule,
  purgeZXingModule,
  readBarcodes,
  type ReadInputBarcodeFormat,
} from 'zxing-wasm/reader'
import wasm from 'zxing-wasm/reader/zxing_reader.wasm?url'
import type { CodeKind } from './barcodes'
import { fitInto, loadImage } from './images'

/** By default the library loads its WebAssembly file from another host. */
const overrides = { locateFile: () => wasm }

const FORMATS: Record<CodeKind, ReadInputBarcodeFormat> = {
  QR: 'QRCode',
  'EAN-13': 'EAN13',
  'EAN-8': 'EAN8',
  Code128: 'Code128',
}

/** Maximum size of a camera frame: enough for a code close to the camera, and fast on a slow phone. */
const MAX_FRAME_PX = 1280
/** Sizes at which a photo is scanned, in this order. A small code needs the full size, which is slow. */
const PHOTO_SIZES_PX = [2000, Infinity]

const context = document.createElement('canvas').getContext('2d', { willReadFrequently: true })!

/**
 * Loads the library's WebAssembly file; call it before reading. The library would keep a failed download for good:
 * here, the next call tries again.
 */
export async function loadReader(): Promise<void> {
  try {
    await prepareZXingModule({ overrides, fireImmediately: true })
  } catch (error) {
    purgeZXingModule()
    throw error
  }
}

/** The text of a code in a camera frame; "" without one. */
export async function readFrame(video: HTMLVideoElement, kinds: CodeKind[]): Promise<string> {
  const size = { width: video.videoWidth, height: video.videoHeight }
  const [text = ''] = await read(video, size, MAX_FRAME_PX, kinds, 1)
  return text
}

export async function readPicture(path: string, kinds: CodeKind[]): Promise<string[]> {
  const image = await loadImage(path, 'decodeBarcode')
  const size = { width: image.naturalWidth, height: image.naturalHeight }
  for (const side of PHOTO_SIZES_PX) {
    const texts = await read(image, size, side, kinds)
    if (texts.length || Math.max(size.width, size.height) <= side) return texts
  }
  return []
}

async function read(
  picture: CanvasImageSource,
  size: { width: number; height: number },
  side: number,
  kinds: CodeKind[],
  maxNumberOfSymbols = 255,
): Promise<string[]> {
  const { width, height } = fitInto(side, size)
  Object.assign(context.canvas, { width, height })
  context.drawImage(picture, 0, 0, width, height)
  const pixels = context.getImageData(0, 0, width, height)
  const codes = await readBarcodes(pixels, {
    formats: kinds.map((kind) => FORMATS[kind]),
    maxNumberOfSymbols,
  })
  return codes.map(({ text }) => text).filter(Boolean)
}
