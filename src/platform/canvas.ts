import { PlatformError } from './errors'
import * as files from './files'
import { imageInfo, loadImage } from './media/images'
import { find, type Owner } from './view'

export interface CanvasTool {
  ctx: CanvasRenderingContext2D
  /** Loads an image for drawing. It doesn't taint the canvas, which can still be exported. */
  image(src: string): Promise<CanvasImageSource>
  /** Saves a part of the drawing as a file; resolves with its path. */
  export(part: Area): Promise<string>
}

interface Area {
  x: number
  y: number
  width: number
  height: number
  type?: 'png' | 'jpg'
}

/** The canvas with this id. Its `width` and `height` attributes are the size to draw on. */
export function canvas(owner: Owner, id: string): CanvasTool {
  return toolOf(find(owner, `#${CSS.escape(id)}`) as HTMLCanvasElement | null)
}

/** An off-screen canvas, for images to save or share. */
export function hiddenCanvas(width: number, height: number): CanvasTool {
  return toolOf(Object.assign(document.createElement('canvas'), { width, height }))
}

function toolOf(element: HTMLCanvasElement | null): CanvasTool {
  const ctx = element?.getContext('2d')
  if (!ctx) throw new PlatformError('canvas', 'element not found')

  return {
    ctx,
    image: async (src) => loadImage((await imageInfo(src)).path, 'canvas'),
    export: async ({ x, y, width, height, type = 'png' }) => {
      const part = new OffscreenCanvas(width, height)
      part.getContext('2d')!.drawImage(ctx.canvas, x, y, width, height, 0, 0, width, height)
      const blob = await part.convertToBlob({ type: type === 'jpg' ? 'image/jpeg' : 'image/png' })
      return files.save(blob, `drawing.${type}`)
    },
  }
}
