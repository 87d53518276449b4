/*
 * Keeps a register of generated demo pictures and renders them on demand. The exported functions
 * turn their arguments into a file name and a drawing closure, and picture stores both without
 * drawing anything. Only render runs the closure, on a new Art seeded from the name, and converts
 * the resulting SVG to JPEG. The name therefore serves as identity, source of the storage key and
 * random seed at once, and changing how it is built changes all three.
 */
import sharp from 'sharp'
import { fileKey } from '../insert'
import { Art } from './art'
import { drawCardBack, drawCardFront, drawLicence } from './documents'
import * as events from './events'
import { type Face, type Portrait, drawPortrait } from './faces'
import { drawHall, HALLS } from './hall'
import type { LightName } from './light'
import { BOOTHS, STAGES, STILLS, TABLES } from './looks'
import { drawLandscape, type Landscape } from './nature'
import * as places from './places'
import { seedOf } from './random'
import { type CityName, drawSkyline, type SkylineView } from './skyline'
import { drawStillLife } from './studio'
import { drawTabletop } from './tabletop'

/**
 * Width, then height, in pixels. The shape's key ends up in the name and so in the seed, which is
 * why two shapes of one look also differ in their random details.
 */
const SHAPES = {
  tall: [900, 1200],
  square: [960, 960],
  wide: [1200, 900],
  film: [810, 1440], // part of file names, which existing databases contain
  cinema: [1440, 810],
  avatar: [300, 300],
} as const

type Shape = keyof typeof SHAPES

/** A generated illustration of the demo data, drawn at its first request or when the server has time. */
export interface Picture {
  key: string
  name: string
  width: number
  height: number
  draw: (art: Art) => void
}

/**
 * Shared by all functions below and keyed by the full file name with shape and extension.
 */
const named = new Map<string, Picture>()

/** All pictures registered so far. */
export const allPictures = (): Picture[] => [...named.values()]

/**
 * Repeated calls with one name and shape return the object of the first call, and a later draw
 * closure is dropped. Whatever should make a different picture must therefore be part of the name.
 * The key is computed only for a name that is not yet known.
 */
function picture(name: string, shape: Shape, draw: Picture['draw']): Picture {
  const fullName = `${name}-${shape}.jpg`
  const [width, height] = SHAPES[shape]
  const known = named.get(fullName) ?? { key: fileKey(fullName), name: fullName, width, height, draw }
  named.set(fullName, known)
  return known
}

/**
 * Nothing is cached here: each call draws again, with the generator restarted from the same seed.
 * An error in draw is thrown directly, since the function is not async, while a failed conversion
 * rejects the promise.
 */
export function render({ name, width, height, draw }: Picture): Promise<Buffer> {
  const art = new Art(width, height, seedOf(name))
  draw(art)
  return sharp(Buffer.from(art.svg())).jpeg({ quality: 82 }).toBuffer()
}

type HallName = keyof typeof HALLS

/**
 * For example, hall('morning') registers hall-morning-tall.jpg at 900 by 1200. The look is read
 * from HALLS only when the picture is drawn.
 */
export const hall = (look: HallName, shape: Shape = 'tall') =>
  picture(`hall-${look}`, shape, (art) => drawHall(art, HALLS[look]))

export const booth = (look: keyof typeof BOOTHS, shape: Shape = 'tall') =>
  picture(`booth-${look}`, shape, (art) => events.drawBooth(art, BOOTHS[look]))

export const stage = (look: keyof typeof STAGES, shape: Shape = 'tall') =>
  picture(`stage-${look}`, shape, (art) => events.drawStage(art, STAGES[look]))

export const still = (look: keyof typeof STILLS, shape: Shape = 'tall') =>
  picture(`still-${look}`, shape, (art) => drawStillLife(art, STILLS[look]))

export const tabletop = (look: keyof typeof TABLES, shape: Shape = 'tall') =>
  picture(`table-${look}`, shape, (art) => drawTabletop(art, TABLES[look]))

/**
 * The front is in the name even when it is left to its default, so passing 'water' explicitly
 * gives the same picture as omitting it.
 */
export const city = (
  name: CityName,
  light: LightName,
  front: SkylineView['front'] = 'water',
  shape: Shape = 'tall',
) => picture(`city-${name}-${light}-${front}`, shape, (art) => drawSkyline(art, { city: name, light, front }))

export const gathering = (name: CityName, light: 'dusk' | 'golden' | 'night', shape: Shape = 'tall') =>
  picture(`gathering-${name}-${light}`, shape, (art) => events.drawGathering(art, name, light))

export const hotelRoom = (name: CityName, light: LightName, shape: Shape = 'tall') =>
  picture(`hotel-${name}-${light}`, shape, (art) => places.drawHotelRoom(art, name, light))

/**
 * The styles are joined in the order of the faces, so the same people in another order make
 * another picture.
 */
export const team = (look: HallName, faces: readonly Partial<Face>[], shape: Shape = 'tall') =>
  picture(`team-${look}-${faces.map((face) => face.style).join('-')}`, shape, (art) =>
    events.drawTeam(art, HALLS[look], faces),
  )

/**
 * The kind itself starts the name, without a fixed prefix. A kind called port or cabin would share
 * its names with the functions below.
 */
export const landscape = (kind: Landscape['kind'], light: LightName, shape: Shape = 'tall') =>
  picture(`${kind}-${light}`, shape, (art) => drawLandscape(art, { kind, light }))

export const cabinWindow = (light: LightName, shape: Shape = 'tall') =>
  picture(`cabin-${light}`, shape, (art) => places.drawCabinWindow(art, light))

export const port = (light: LightName, shape: Shape = 'tall') =>
  picture(`port-${light}`, shape, (art) => places.drawPort(art, light))

export const market = (awnings: readonly string[], shape: Shape = 'tall') =>
  picture(`market-${awnings.join('')}`, shape, (art) => places.drawMarket(art, awnings))

export const factory = (colour: string, air: string, shape: Shape = 'tall') =>
  picture(`factory-${colour}`, shape, (art) => places.drawFactory(art, colour, air))

export const portrait = (name: string, look: Portrait) =>
  picture(`portrait-${name}`, 'avatar', (art) => drawPortrait(art, look))

/** Private photos of verification documents. */
export const documents = {
  cardFront: picture('document-card-front', 'wide', drawCardFront),
  cardBack: picture('document-card-back', 'wide', drawCardBack),
  licence: picture('document-licence', 'wide', drawLicence),
}
