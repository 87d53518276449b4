import type { Context } from '../../context'
import { settings } from '../../settings'
import { type BoundingBox, citiesIn, venuesIn, type KnownPlace } from './knownPlaces'

export interface Tile {
  z: number
  x: number
  y: number
}

interface Picture {
  type: string
  data: Buffer
}

const TILE_PX = 256
const REQUEST_TIMEOUT_MS = 8000
const MAX_TILE_BYTES = 500_000

const MAX_CACHED_TILES = 1000
const cache = new Map<string, Picture>()

/** A tile from the map's tile service, or null without a service or if it fails. */
export async function fetchTile({ z, x, y }: Tile): Promise<Picture | null> {
  if (!settings.mapTiles) return null

  const address = settings.mapTiles.replace(/\{([zxy])\}/g, (_, name) =>
    String({ z, x, y }[name as keyof Tile]),
  )
  const cached = cache.get(address)
  if (cached) return cached

  try {
    const reply = await fetch(address, { signal: AbortSignal.timeout(REQUEST_TIMEOUT_MS) })
    const type = reply.headers.get('content-type') ?? ''
    const data = Buffer.from(await reply.arrayBuffer())
    if (!reply.ok || !/^image\/(png|jpeg|webp)\b/.test(type) || data.length > MAX_TILE_BYTES) return null

    cache.set(address, { type, data })
    if (cache.size > MAX_CACHED_TILES) cache.delete(cache.keys().next().value!)
    return { type, data }
  } catch {
    return null
  }
}

/** Zoom level from which tiles also show venues, not only cities. */
const VENUES_FROM_ZOOM = 9

/** Fallback tile as SVG: the names of known places on a plain background. */
export function drawTile(context: Context, tile: Tile): string {
  const shown = labelsAround(context, tile).filter(({ x, y }) => {
    return (
      x > -LABEL_PX.width &&
      x < TILE_PX + LABEL_PX.width &&
      y > -LABEL_PX.height &&
      y < TILE_PX + LABEL_PX.height
    )
  })
  const labels = shown.map(({ x, y, name, address }) => {
    const [size, ink] = address ? [11, '#646f7e'] : [13, '#3a4150']
    return `<circle cx="${x}" cy="${y}" r="2.5" fill="${ink}"/><text x="${x}" y="${y - 8}" font-size="${size}" fill="${ink}">${escape(name)}</text>`
  })
  return `<svg xmlns="http://www.w3.org/2000/svg" width="${TILE_PX}" height="${TILE_PX}">
<rect width="100%" height="100%" fill="#f3f4f6"/><path d="M0 .5h256M0 128.5h256M.5 0v256M128.5 0v256" stroke="#e9ebee"/>
<g text-anchor="middle" font-family="-apple-system, PingFang SC, Noto Sans CJK SC, sans-serif" paint-order="stroke" stroke="#f3f4f6" stroke-width="3">${labels.join('')}</g></svg>`
}

interface Label extends KnownPlace {
  /** Offset from the top left corner of the tile, in px. */
  x: number
  y: number
}

/** Space for one label. */
const LABEL_PX = { width: 110, height: 30 }

/** Labels that don't overlap. Places on neighbouring tiles count, too, since a label may cross the edge. */
function labelsAround(context: Context, tile: Tile): Label[] {
  const box = boxOf(tile, 1)
  const places = [...citiesIn(context, box), ...(tile.z < VENUES_FROM_ZOOM ? [] : venuesIn(context, box))]
  const labels: Label[] = []
  for (const place of places) {
    const label = { ...place, ...positionOn(tile, place) }
    const isFree = labels.every(
      ({ x, y }) => Math.abs(x - label.x) > LABEL_PX.width || Math.abs(y - label.y) > LABEL_PX.height,
    )
    if (isFree) labels.push(label)
  }
  return labels
}

/** The area of a tile with `around` neighbours on each side. */
function boxOf({ z, x, y }: Tile, around: number): BoundingBox {
  const longitude = (column: number) => (column / 2 ** z) * 360 - 180
  const latitude = (row: number) => (Math.atan(Math.sinh(Math.PI * (1 - (2 * row) / 2 ** z))) * 180) / Math.PI
  return {
    west: longitude(x - around),
    east: longitude(x + 1 + around),
    north: latitude(y - around),
    south: latitude(y + 1 + around),
  }
}

function positionOn({ z, x, y }: Tile, { latitude, longitude }: KnownPlace): { x: number; y: number } {
  const angle = (latitude * Math.PI) / 180
  const column = ((longitude + 180) / 360) * 2 ** z
  const row = ((1 - Math.asinh(Math.tan(angle)) / Math.PI) / 2) * 2 ** z
  return { x: Math.round((column - x) * TILE_PX), y: Math.round((row - y) * TILE_PX) }
}

const ESCAPES: Record<string, string> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;' }

/** Characters that are invalid in XML. One of them in a place name would blank the whole tile. */
const INVALID_IN_XML = /[\p{Cc}\ufffe\uffff]/gu

const escape = (text: string): string =>
  text.replace(INVALID_IN_XML, '').replace(/[&<>"]/g, (sign) => ESCAPES[sign])
