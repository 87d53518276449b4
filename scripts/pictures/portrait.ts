/*
 * Composes a portrait as SVG text from a few choices: colours, a haircut and optional glasses. The
 * shapes are fixed and share one square of 100 units, so each haircut must fit the same head.
 * Nothing is random or read from disk, so equal input gives equal text, and `drawPicture` finds
 * its cached file again.
 */
import type { Portrait } from '../../src/static/drawings.ts'

/** SVG paths of the hair behind the head and over the forehead, in a square of 100. */
const cuts: Record<Portrait['cut'], { behind?: string; front: string }> = {
  short: { front: 'M29 45c-3-20 8-31 22-31s24 10 20 31c-2-8-5-12-9-14-9 3-20 2-26-1-4 3-6 8-7 15z' },
  parted: {
    front: 'M28 48c-4-22 8-35 23-35s25 12 21 35c-1-9-5-15-12-19-3-1-6-3-8-6-4 8-14 9-18 12-4 3-5 7-6 13z',
  },
  bob: {
    behind: 'M25 62c-4-32 6-49 25-49s29 17 25 49c-1 5-10 6-14 4H39c-4 2-13 1-14-4z',
    front: 'M29 47c-1-19 7-30 21-30s22 11 21 30c-5-5-9-11-11-17-8 8-20 12-31 17z',
  },
  bun: {
    behind:
      'M50 2a11 11 0 0 1 9 17.3C68 23 73 32 72 43c0 5-4 8-6 4H34c-2 4-6 1-6-4-1-11 4-20 13-23.7A11 11 0 0 1 50 2z',
    front: 'M29 46c-1-19 8-30 21-30s22 11 21 30c-4-9-11-17-21-18-10 1-17 9-21 18z',
  },
  long: {
    behind: 'M26 84c-6-20-5-42 0-54 4-10 13-17 24-17s20 7 24 17c5 12 6 34 0 54-8 4-40 4-48 0z',
    front: 'M29 48c-2-20 7-31 21-31s23 11 21 31c-3-8-8-14-17-20-6 9-16 14-25 20z',
  },
  curly: {
    front:
      'M30 47c-7-2-9-10-4-15-3-8 4-14 10-13 3-8 13-9 17-4 6-4 15 0 16 7 7 2 9 11 4 15 2 5 0 9-4 10-1-7-4-11-8-14-8 3-20 3-25 0-3 3-5 7-6 14z',
  },
}

/**
 * The lenses are centred at 40.5 and 59.5, at a height of 49, to sit around the eyes at 41 and 59.
 * Moving the eyes means moving these, too.
 */
const GLASSES =
  '<g fill="none" stroke="#2b3544" stroke-width="1.8"><rect x="34" y="44" width="13" height="10" rx="5"/>' +
  '<rect x="53" y="44" width="13" height="10" rx="5"/><path d="M47 48q3-2 6 0"/></g>'

/**
 * `size` sets the width and height but not the `viewBox`, so the drawing scales as a whole: at a
 * size of 50, one unit is half a pixel.
 */
export function drawPortrait(
  { background, skin, hair, cut, clothes, glasses }: Portrait,
  size: number,
): string {
  // `behind` is undefined for the cuts "short", "parted" and "curly", which then get no path
  // there.
  const { behind, front } = cuts[cut]
  // SVG paints in document order, so the order of these lines is the layering. Hair behind the
  // head comes before clothes, neck and face, which cover its middle; the front hair follows the
  // face to cover the forehead, and glasses come last, over the eyes. The text must start with
  // `<svg `, which the test of the pictures expects of SVG files.
  return `<svg xmlns="http://www.w3.org/2000/svg" width="${size}" height="${size}" viewBox="0 0 100 100">
<linearGradient id="sky" x1="0" y1="0" x2="0" y2="1"><stop stop-color="#fff" stop-opacity=".45"/><stop offset="1" stop-color="#fff" stop-opacity="0"/></linearGradient>
<rect width="100" height="100" fill="${background}"/><rect width="100" height="100" fill="url(#sky)"/>
${behind ? `<path d="${behind}" fill="${hair}"/>` : ''}
<path d="M12 104c1-20 14-27 29-29h18c15 2 28 9 29 29z" fill="${clothes}"/>
<path d="M41 62h18v13c0 6-4 9-9 9s-9-3-9-9z" fill="${skin}"/><path d="M41 66c5 5 13 5 18 0v5c-5 4-13 4-18 0z" fill="#7a3b1d" opacity=".16"/>
<path d="M30 44c0-16 8-24 20-24s20 8 20 24c0 17-9 28-20 28S30 61 30 44z" fill="${skin}"/>
<path d="${front}" fill="${hair}"/>
<g fill="#2b2230"><circle cx="41" cy="49" r="2.1"/><circle cx="59" cy="49" r="2.1"/></g>
<path d="M43.5 59.5q6.5 5.5 13 0" fill="none" stroke="#a34a3a" stroke-width="2" stroke-linecap="round"/>
<g fill="#ff7a6b" opacity=".22"><circle cx="36" cy="56" r="4"/><circle cx="64" cy="56" r="4"/></g>
${glasses ? GLASSES : ''}</svg>`
}
