/*
 * Holds the looks of booths, stages, still lifes and laid tables as plain data. Except for the
 * stages, the entries name drawing functions from the props and tabletop modules next to their
 * colours. The functions are passed uncalled, so loading these tables paints nothing; the code
 * that picks an entry has to run them with a canvas. What comes from `events` and `studio` is
 * types only and vanishes at runtime. An entry that does not fit its type fails the type check,
 * because each table is matched with `satisfies`.
 */
import type { BoothLook, StageLook } from './events'
import * as props from './props'
import type { StillLife } from './studio'
import * as table from './tabletop'
import type { Tabletop } from './tabletop'

/**
 * Every booth brings exactly two goods, and one prop may fill both places, as the bear does in
 * `toys`. Goods are references to functions, so they are written without brackets. `turn` takes
 * either sign, but its size stays between 10 and 14, so no booth here is left at zero. The keys
 * stay literal, which makes a misspelt booth name a type error where it is looked up.
 */
export const BOOTHS = {
  furniture: {
    air: '#e8dccb',
    colour: '#fbf6ec',
    accent: '#d9603f',
    light: '#fff1cc',
    turn: -14,
    above: 'lamps',
    goods: [props.chair, props.lamp],
  },
  charging: {
    air: '#2c2f5c',
    colour: '#39408a',
    accent: '#35c6ff',
    light: '#a8e6ff',
    turn: 13,
    above: 'ring',
    goods: [props.charger, props.charger],
  },
  coffee: {
    air: '#d9bfa3',
    colour: '#f6e7d3',
    accent: '#8a4b2f',
    light: '#ffe2ae',
    turn: 10,
    above: 'cloths',
    goods: [props.dripper, props.kettle],
  },
  robots: {
    air: '#c9d6e6',
    colour: '#ffffff',
    accent: '#2a62ff',
    light: '#ffffff',
    turn: -12,
    above: 'ring',
    goods: [props.robotArm, props.machine],
  },
  toys: {
    air: '#f3cfd6',
    colour: '#fff6f2',
    accent: '#ff7a8a',
    light: '#fff0f0',
    turn: 12,
    above: 'cloths',
    goods: [props.bear, props.bear],
  },
  beauty: {
    air: '#e9d3e4',
    colour: '#fdf3f8',
    accent: '#b0608f',
    light: '#fff2fb',
    turn: -10,
    above: 'lamps',
    goods: [props.bottles, props.vase],
  },
  fabrics: {
    air: '#cfdccb',
    colour: '#f7f4e8',
    accent: '#3f7d62',
    light: '#fffbe2',
    turn: 14,
    above: 'cloths',
    goods: [props.fabricRolls, props.chair],
  },
  solar: {
    air: '#a9cbe8',
    colour: '#f4faff',
    accent: '#1f5fb8',
    light: '#ffffff',
    turn: -13,
    above: 'ring',
    goods: [props.solarPanel, props.charger],
  },
} satisfies Record<string, BoothLook>

/**
 * A stage is colours alone: one `dark`, one `beam` and a `screen` of three. In each look `dark` is
 * deep and `beam` is pale; a new look with the two close together would lose that contrast.
 */
export const STAGES = {
  blue: { dark: '#1d1a4a', beam: '#9fb8ff', screen: ['#2a62ff', '#7a5cff', '#ff7ab0'] },
  ember: { dark: '#2a1a2e', beam: '#ffd9a0', screen: ['#ff8a4a', '#ff5a6a', '#7a2f8a'] },
  mint: { dark: '#10313a', beam: '#a8ffe6', screen: ['#1fae9a', '#3f8fe0', '#c8f07a'] },
} satisfies Record<string, StageLook>

/**
 * A thing is a tuple of prop, colour and number, so the position of each value carries its
 * meaning. One to three things make a still, and a prop may repeat in other colours, as the lamps
 * of `lampFamily` do. In the groups of three the middle number is the largest, 0.28, 0.42 and 0.32
 * there, while things on their own run from 0.32 for the machines to 0.5 for the drone. The names
 * are separate from those of `BOOTHS`: `solar` and `fabrics` occur in both with different content.
 */
export const STILLS = {
  pourOver: {
    wall: '#e8b08a',
    floor: '#f3d2b3',
    back: 'window',
    things: [
      [props.kettle, '#2f5d54', 0.3],
      [props.dripper, '#f4ede0', 0.26],
    ],
  },
  espresso: { wall: '#3f5a50', floor: '#6b8a78', back: 'sun', things: [[props.cup, '#f0e2cc', 0.46]] },
  mushroomLamp: { wall: '#3d4a6b', floor: '#5a6a92', back: 'arch', things: [[props.lamp, '#e8734f', 0.46]] },
  lampFamily: {
    wall: '#2f2a4a',
    floor: '#4b4470',
    back: 'sun',
    things: [
      [props.lamp, '#f2b23c', 0.28],
      [props.lamp, '#d9603f', 0.42],
      [props.lamp, '#5fa39a', 0.32],
    ],
  },
  robotArm: { wall: '#bcd0e6', floor: '#e4edf6', back: 'sun', things: [[props.robotArm, '#ff8a2b', 0.5]] },
  robotPair: {
    wall: '#f0c24a',
    floor: '#f7dc8a',
    back: 'sun',
    things: [
      [props.robotArm, '#2a3f8a', 0.34],
      [props.robotArm, '#e8eef7', 0.42],
    ],
  },
  skincare: { wall: '#f0c9cf', floor: '#f9e3e0', back: 'window', things: [[props.bottles, '#d98a9a', 0.36]] },
  serum: {
    wall: '#cfe0d2',
    floor: '#e9f2e6',
    back: 'arch',
    things: [
      [props.bottles, '#5f9a80', 0.3],
      [props.vase, '#f4efe4', 0.24],
    ],
  },
  bears: {
    wall: '#9fc6b4',
    floor: '#d3e6d6',
    back: 'sun',
    things: [
      [props.bear, '#c98b52', 0.4],
      [props.bear, '#e7c9a0', 0.3],
    ],
  },
  oneBear: { wall: '#f6b89a', floor: '#fbdcc6', back: 'arch', things: [[props.bear, '#f4ead8', 0.46]] },
  armchair: {
    wall: '#d9c7ae',
    floor: '#efe3d0',
    back: 'arch',
    things: [
      [props.plant, '#3f7d5a', 0.42],
      [props.chair, '#c25a3c', 0.36],
    ],
  },
  plants: {
    wall: '#e8d3b0',
    floor: '#f5e8d0',
    back: 'window',
    things: [
      [props.plant, '#2f6f4f', 0.3],
      [props.plant, '#3f7d5a', 0.44],
      [props.plant, '#5f8f5a', 0.34],
    ],
  },
  blueChair: { wall: '#e9c46a', floor: '#f3dea0', back: 'window', things: [[props.chair, '#2f5d9a', 0.44]] },
  vases: {
    wall: '#7f97a8',
    floor: '#c9d5da',
    back: 'window',
    things: [
      [props.vase, '#e9e2d5', 0.3],
      [props.vase, '#c8683f', 0.36],
      [props.vase, '#2f4a66', 0.26],
    ],
  },
  celadon: { wall: '#e6ddcf', floor: '#f4eee4', back: 'arch', things: [[props.vase, '#8fb8a8', 0.42]] },
  millingMachine: {
    wall: '#2b3350',
    floor: '#4a5578',
    back: 'sun',
    things: [[props.machine, '#ff8a3c', 0.32]],
  },
  blueMachine: {
    wall: '#dfe6ee',
    floor: '#f2f6fa',
    back: 'arch',
    things: [[props.machine, '#2a62c9', 0.32]],
  },
  charger: { wall: '#1f3a4a', floor: '#2f5666', back: 'sun', things: [[props.charger, '#2fd0a0', 0.5]] },
  solar: { wall: '#8fc3ea', floor: '#d9ecf7', back: 'sun', things: [[props.solarPanel, '#1f5fb8', 0.38]] },
  fabrics: {
    wall: '#d8c3b8',
    floor: '#eedfd6',
    back: 'window',
    things: [[props.fabricRolls, '#c25a4a', 0.44]],
  },
  linen: { wall: '#a7b89a', floor: '#d8e0c9', back: 'arch', things: [[props.fabricRolls, '#5f7f5a', 0.4]] },
  drone: { wall: '#ffb08a', floor: '#ffd9bf', back: 'sun', things: [[props.drone, '#3a4a80', 0.5]] },
  fruit: { wall: '#f7d774', floor: '#fbeab2', back: 'window', things: [[props.fruit, '#ffffff', 0.46]] },
  parcels: { wall: '#b6a6d9', floor: '#ddd4ef', back: 'sun', things: [[props.parcels, '#5f4bb0', 0.42]] },
  packaging: {
    wall: '#c7dfe0',
    floor: '#e6f2f0',
    back: 'window',
    things: [
      [props.parcels, '#2f8a8a', 0.34],
      [props.bottles, '#f0a04a', 0.28],
    ],
  },
} satisfies Record<string, StillLife>

/**
 * An item is a tuple of drawing function, colour and three numbers, with a sixth value that may be
 * negative or left out, as it is for each `coffee`. The fourth value runs from 0.24 up to 1.26,
 * for the pen in `work`, so it must not be held to a limit of 1. A table carries three to five
 * items, and one function may serve twice in other colours, as `table.passport` does in
 * `passports`. Keys such as `cards` and `badge` are also function names in `table`, but the two do
 * not depend on each other.
 */
export const TABLES = {
  work: {
    table: 'wood',
    colour: '#c8955f',
    items: [
      [table.laptop, '#d3d8e2', 0.46, 0.42, 0.62, -8],
      [table.coffee, '#ffffff', 0.8, 0.86, 0.26],
      [table.notebook, '#2a62c9', 0.26, 1.02, 0.36, 12],
      [table.badge, '#ff7a45', 0.62, 1.12, 0.3, -16],
      [table.pen, '#2b3a67', 0.4, 1.26, 0.3, -50],
    ],
  },
  travel: {
    table: 'cloth',
    colour: '#2f6f8f',
    items: [
      [table.cityMap, '#ff4757', 0.5, 0.4, 0.72, -6],
      [table.passport, '#8f2633', 0.32, 0.88, 0.42, -14],
      [table.boardingPass, '#2a62c9', 0.62, 1, 0.44, 18],
      [table.glasses, '#2a2a38', 0.76, 0.68, 0.26, 20],
      [table.coffee, '#ffffff', 0.2, 1.24, 0.24],
    ],
  },
  noodles: {
    table: 'stone',
    colour: '#dfe3df',
    items: [
      [table.noodles, '#2a62a9', 0.42, 0.48, 0.72],
      [table.dumplings, '#d9a864', 0.72, 1.02, 0.46],
      [table.coffee, '#5f8f7a', 0.2, 1.08, 0.26],
    ],
  },
  dimSum: {
    table: 'wood',
    colour: '#8a5a3c',
    items: [
      [table.dumplings, '#e0b070', 0.32, 0.36, 0.52],
      [table.dumplings, '#d9a05a', 0.74, 0.74, 0.5, 20],
      [table.noodles, '#b8432f', 0.3, 1.04, 0.5],
      [table.coffee, '#f0e6d6', 0.78, 0.24, 0.22],
    ],
  },
  cards: {
    table: 'cloth',
    colour: '#e9c9b0',
    items: [
      [table.cards, '#0052ff', 0.42, 0.48, 0.6, 8],
      [table.phone, '#8f7ce8', 0.74, 0.96, 0.5, 14],
      [table.leafSprig, '#4f8a68', 0.12, 1, 0.5, 20],
      [table.pen, '#2a2a38', 0.4, 1.16, 0.34, -24],
    ],
  },
  swatches: {
    table: 'wood',
    colour: '#e4cda8',
    items: [
      [table.swatches, '#3f7d6e', 0.42, 0.56, 0.72],
      [table.notebook, '#d9603f', 0.78, 1.02, 0.42, -12],
      [table.glasses, '#8a4a2a', 0.3, 1.14, 0.3, 8],
    ],
  },
  badge: {
    table: 'cloth',
    colour: '#f2c14e',
    items: [
      [table.badge, '#0052ff', 0.46, 0.72, 0.72, 10],
      [table.coffee, '#ffffff', 0.82, 0.28, 0.32],
      [table.pen, '#d9603f', 0.2, 1.14, 0.36, 60],
    ],
  },
  passports: {
    table: 'stone',
    colour: '#e6d9cc',
    items: [
      [table.passport, '#1f3a6b', 0.34, 0.42, 0.56, -12],
      [table.passport, '#8f2633', 0.64, 0.62, 0.56, 10],
      [table.boardingPass, '#ff7a45', 0.5, 1.1, 0.54, -8],
    ],
  },
  budget: {
    table: 'cloth',
    colour: '#3f5a50',
    items: [
      [table.notebook, '#d9a441', 0.38, 0.5, 0.62, -9],
      [table.phone, '#5fb8a0', 0.8, 0.52, 0.42, 10],
      [table.coffee, '#f0e2cc', 0.74, 1.08, 0.36],
      [table.glasses, '#d9b77a', 0.28, 1.12, 0.32, -14],
    ],
  },
  itinerary: {
    table: 'wood',
    colour: '#d9b48a',
    items: [
      [table.cityMap, '#0052ff', 0.48, 0.46, 0.86, 7],
      [table.phone, '#ff9a7a', 0.26, 1.02, 0.44, -16],
      [table.boardingPass, '#3f7d6e', 0.68, 1.06, 0.5, 8],
    ],
  },
} satisfies Record<string, Tabletop>
