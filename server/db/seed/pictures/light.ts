/** Colours of sky, haze and lamps at a time of day. */
export interface Light {
  /** From the zenith to the horizon. */
  sky: readonly [string, string, string]
  /**
   * Land far from the viewer is mixed towards this colour.
   */
  haze: string
  sun: string
  /**
   * Tints the earth of landscapes and the cabin wall, with a weight of 0.55 where `lit` is set and
   * near 0.1 otherwise.
   */
  shade: string
  /** Windows and lamps shine. */
  lit: boolean
}

/**
 * `satisfies` checks each entry but keeps the keys as literals; annotating the constant as a
 * record would widen `LightName` to `string`.
 */
export const LIGHTS = {
  morning: {
    sky: ['#6fa8dc', '#b9d9ee', '#fdeed9'],
    haze: '#e6eef2',
    sun: '#fff1d0',
    shade: '#4a6a8f',
    lit: false,
  },
  noon: {
    sky: ['#2f7fd0', '#7cbdf0', '#d8f0fb'],
    haze: '#d3e8f4',
    sun: '#ffffff',
    shade: '#3b6594',
    lit: false,
  },
  golden: {
    sky: ['#5b7fb5', '#f0b48a', '#ffd9a0'],
    haze: '#f8d3ab',
    sun: '#ffc26b',
    shade: '#7b5a7a',
    lit: false,
  },
  dusk: {
    sky: ['#232a63', '#8a4f8f', '#ff9a76'],
    haze: '#b06a8c',
    sun: '#ffb36b',
    shade: '#2c2455',
    lit: true,
  },
  night: {
    sky: ['#070b26', '#132058', '#3a3f8f'],
    haze: '#28306f',
    sun: '#8fb4ff',
    shade: '#0a0e2c',
    lit: true,
  },
  mist: {
    sky: ['#a9b8c0', '#c9d4d6', '#eef0ea'],
    haze: '#dfe6e4',
    sun: '#ffffff',
    shade: '#6c8088',
    lit: false,
  },
} satisfies Record<string, Light>

/**
 * Grows by itself with each entry added above.
 */
export type LightName = keyof typeof LIGHTS
