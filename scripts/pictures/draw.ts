import { createHash, randomUUID } from 'node:crypto'
import { mkdir, readFile, rename, writeFile } from 'node:fs/promises'
import path from 'node:path'
import { fileURLToPath } from 'node:url'
import type { JpegOptions, PngOptions, WebpOptions } from 'sharp'
import type { ArtDrawing, Drawing, IconDrawing } from '../../src/static/drawings.ts'
import { drawPortrait } from './portrait.ts'

const root = fileURLToPath(new URL('../../', import.meta.url))
const iconFolder = path.join(root, 'node_modules/lucide-static/icons')
const artFolder = path.join(root, 'src/static/art')
const cacheFolder = path.join(root, '.cache/pictures')

/** Drawn pixels per CSS pixel, unless a drawing has its own `density`. */
const DENSITY = 3
/** Colours in the palette of a one-coloured icon: enough for smooth edges. */
const SHADES = 16

/** Draws a picture. Finished pictures are cached. */
export async function drawPicture(name: string, drawing: Drawing): Promise<Buffer> {
  const svg = await toSvg(drawing)
  if (name.endsWith('.svg')) return Buffer.from(svg)

  const density = ('density' in drawing && drawing.density) || DENSITY
  const format = formatOf(name, drawing)
  const key = createHash('sha256')
    .update(JSON.stringify([format, density, svg]))
    .digest('hex')
    .slice(0, 32)
  const cached = path.join(cacheFolder, key)
  try {
    return await readFile(cached)
  } catch {
    const file = await rasterize(svg, density, format)
    await mkdir(cacheFolder, { recursive: true })
    // Atomic write: another picture with the same drawing may read this file at the same time.
    const unfinished = `${cached}.${randomUUID()}`
    await writeFile(unfinished, file)
    await rename(unfinished, cached)
    return file
  }
}

type Format =
  | { type: 'jpeg'; options: JpegOptions }
  | { type: 'png'; options: PngOptions }
  | { type: 'webp'; options: WebpOptions }

/** Phones read these themselves, and not all of them know WebP. */
const APP_ICON = /^\/static\/(app-icon|icons\/)/

/**
 * Large artwork is a WebP image, a quarter of the PNG, although its name ends with ".png": installed apps know it by that
 * name, and browsers recognise pictures by their content.
 */
function formatOf(name: string, drawing: Drawing): Format {
  if (name.endsWith('.jpg')) return { type: 'jpeg', options: { quality: 82, mozjpeg: true } }

  const isAppIcon = APP_ICON.test(name)
  const isArtwork = 'density' in drawing && Boolean(drawing.density)
  // Below this quality, soft gradients show steps.
  if (isArtwork && !isAppIcon) return { type: 'webp', options: { quality: 95, effort: 6 } }

  const isOneColor = 'icon' in drawing && !drawing.background && !drawing.shadow
  const colors = isOneColor ? { colours: SHADES, dither: 0 } : {}
  return { type: 'png', options: { palette: !isAppIcon, effort: 9, compressionLevel: 9, ...colors } }
}

async function rasterize(svg: string, density: number, { type, options }: Format): Promise<Buffer> {
  const { default: sharp } = await import('sharp') // not loaded if all pictures are cached
  return sharp(Buffer.from(svg), { density: 72 * density })
    .toFormat(type, options)
    .toBuffer()
}

function toSvg(drawing: Drawing): Promise<string> {
  if ('icon' in drawing) return drawIcon(drawing)
  if ('art' in drawing) return drawArt(drawing)
  return Promise.resolve(drawPortrait(drawing.portrait, drawing.size))
}

async function drawIcon({ icon, size, color, solid, background, shadow }: IconDrawing): Promise<string> {
  // On a background, icons are smaller, and their lines a little thicker.
  const glyph = background ? size * (size < 30 ? 0.64 : 0.56) : size
  // Lines grow with the size, but more slowly, so that icons of different sizes match.
  const line = ((background ? 1.15 : 0.9) + 0.035 * glyph) * (24 / glyph)
  const inset = (size - glyph) / 2
  const shapes = innerOf(await readFile(path.join(iconFolder, `${icon}.svg`), 'utf8'))

  return (
    `<svg xmlns="http://www.w3.org/2000/svg" width="${size}" height="${size}" viewBox="0 0 ${size} ${size}">` +
    (background ? drawBackground(background.shape, background.color, size) : '') +
    (shadow ? SHADOW : '') +
    `<g transform="translate(${inset} ${inset}) scale(${glyph / 24})" fill="${solid ? color : 'none'}" ` +
    `stroke="${color}" stroke-width="${line.toFixed(2)}" stroke-linecap="round" stroke-linejoin="round"` +
    `${shadow ? ' filter="url(#shadow)"' : ''}>${shapes}</g></svg>`
  )
}

const SHADOW =
  '<filter id="shadow" x="-20%" y="-20%" width="140%" height="140%">' +
  '<feDropShadow dx="0" dy="0.6" stdDeviation="0.9" flood-color="#06081b" flood-opacity="0.35"/></filter>'

/** A slight gradient from above makes large backgrounds look less flat. */
function drawBackground(shape: 'disc' | 'tile', color: string, size: number): string {
  const radius = shape === 'disc' ? size / 2 : size * 0.28
  return (
    '<linearGradient id="light" x1="0" y1="0" x2="0" y2="1"><stop stop-color="#fff" stop-opacity="0.16"/>' +
    '<stop offset="1" stop-color="#fff" stop-opacity="0"/></linearGradient>' +
    [color, 'url(#light)']
      .map((fill) => `<rect width="${size}" height="${size}" rx="${radius}" fill="${fill}"/>`)
      .join('')
  )
}

async function drawArt({ art, width, height, color = '#0d0d14' }: ArtDrawing): Promise<string> {
  const svg = await readArt(art)
  return svg.replace('<svg ', `<svg width="${width}" height="${height}" color="${color}" `)
}

/** Reads a drawing, and inlines others of the folder that it includes as `<image href="boat.svg" …/>`. */
async function readArt(name: string): Promise<string> {
  const svg = (await readFile(path.join(artFolder, `${name}.svg`), 'utf8')).replace(/<!--.*?-->/gs, '')
  const images = [...svg.matchAll(/<image href="([\w-]+)\.svg"([^>]*?)\/>/g)]
  const inner = await Promise.all(images.map(([, other]) => readArt(other)))
  return images.reduce(
    (whole, [tag, , place], i) =>
      whole.replace(
        tag,
        `<svg viewBox="${/viewBox="([^"]*)"/.exec(inner[i])?.[1]}"${place}>${innerOf(inner[i])}</svg>`,
      ),
    svg,
  )
}

const innerOf = (svg: string): string =>
  svg.slice(svg.indexOf('>', svg.indexOf('<svg')) + 1, svg.lastIndexOf('</svg>')).trim()
