/*
 * Paints single objects from simple shapes, with the foot of each at the origin and y negative
 * upwards. A later shape covers an earlier one, so the order of calls in a prop is its depth
 * order: what lies behind comes first, and many joints are hidden by the part painted over them.
 * Volume comes from gradients, through `rounded` or a local helper, and from lighter and darker
 * versions of a tint. Of these props, `plant` is the one that takes numbers from `art.random`
 * itself, so its leaves depend on what was drawn before it.
 */
import type { Art } from './art'
import { clear, darken, lighten, mix } from './colour'
import { drawLimb } from './people'

/**
 * Objects that stand on the origin, about 100 units tall and lit from the left. `colour` is their main colour.
 */
export type Prop = (art: Art, colour: string) => void

/** Paint that makes a flat shape look round. */
export function rounded(art: Art, colour: string): string {
  // The lightest stop sits at 28%, off centre, and the far end is darkened by 0.42 against 0.12 at
  // the near end, so the side away from the light falls into shadow.
  return art.fade(
    [
      [0, darken(colour, 0.12)],
      [0.28, lighten(colour, 0.32)],
      [0.6, colour],
      [1, darken(colour, 0.42)],
    ],
    [1, 0],
  )
}

export const plant: Prop = (art, colour) => {
  const { random } = art
  for (let i = 0; i < 15; i++) {
    // Odd leaves go right and even ones left, so neither side stays bare. The two random factors
    // multiply, which puts a tip between 2.8 and 34 units from the middle.
    const side = (i % 2 ? 1 : -1) * random.between(0.2, 1)
    const [x, y] = [side * random.between(14, 34), -random.between(52, 100)]
    const tint = mix(colour, random.pick(['#e9f0a8', '#0d3b2e', '#7fc08a']), random.between(0.05, 0.4))
    // The way out and the way back bend through different control points, and that difference is
    // the leaf's width. A tip at (20, -80) goes out through (4, -64) and returns through (19,
    // -44).
    art.path(`M0-30Q${x * 0.2} ${y * 0.8} ${x} ${y}Q${x * 0.95} ${y * 0.55} 0-30Z`, tint)
  }
  // The pot comes after the leaves because they all start at y -30, just below its rim at -32, and
  // would otherwise show their common base.
  art.path('M-13-32H13L10 0H-10Z', rounded(art, '#e8ddd0'))
  art.ellipse(0, -32, 13, 2.6, '#5b4a3c')
}

export const vase: Prop = (art, colour) => {
  art.stroke('M2-60Q-4-84-14-100M2-60Q6-86 16-96M2-60Q2-90 1-108', '#8a6b4a', 1)
  // The first, third and fifth blossoms sit on the ends of the three twigs above, so a changed
  // twig needs its blossom moved too.
  for (const [x, y] of [
    [-14, -100],
    [-8, -88],
    [16, -96],
    [9, -84],
    [1, -108],
    [2, -94],
  ]) {
    art.ellipse(x, y, 4.6, 3.2, '#f0d9c4')
    art.ellipse(x - 1, y - 1, 2.4, 1.6, '#ffffff')
  }
  art.path('M-7-62H7C6-52 22-46 22-26C22-8 12 0 0 0S-22-8-22-26C-22-46-6-52-7-62Z', rounded(art, colour))
  art.ellipse(0, -62, 7, 1.8, darken(colour, 0.5))
}

export const lamp: Prop = (art, colour) => {
  art.glow(0, -62, 80, 70, '#ffdc9a', 0.75)
  art.rect(-3, -62, 6, 58, rounded(art, '#d9b77a'))
  art.ellipse(0, -3, 21, 4.4, darken(colour, 0.3))
  art.ellipse(0, -5, 21, 4.4, colour)
  // This pale ellipse reaches down to y -55, while the lower edge of the shade painted over it
  // sags to -58 in the middle. The 3 units left over look like the lit inside.
  art.ellipse(0, -62, 36, 7, '#fff3cf')
  art.path('M-36-62C-36-88-18-98 0-98S36-88 36-62Q0-54-36-62Z', rounded(art, colour))
}

export const kettle: Prop = (art, colour) => {
  // The same curve is stroked twice, wide and dark, then thin and light, to look like a tube. It
  // starts at x 24, inside the body's edge of about 27 at that height, so the body hides the
  // start.
  art.stroke('M24-14C44-16 34-50 50-56', darken(colour, 0.1), 5)
  art.stroke('M24-14C44-16 34-50 50-56', lighten(colour, 0.35), 1.4)
  art.stroke('M-22-46C-52-50-46-8-24-10', '#2a2320', 6)
  art.path('M-19-50H19L29-4Q29 0 25 0H-25Q-29 0-29-4Z', rounded(art, colour))
  art.ellipse(0, -50, 19, 3.8, lighten(colour, 0.35))
  art.path('M-13-52Q0-62 13-52Z', rounded(art, colour))
  art.circle(0, -60, 4, '#2a2320')
}

export const dripper: Prop = (art, colour) => {
  art.path('M-24-40H24L20-3Q0 3-20-3Z', clear('#eaf6fb', 0.55))
  // The coffee repeats the bottom edge of the glass above, so the two paths have to change
  // together.
  art.path('M-22.5-22H22.5L20-3Q0 3-20-3Z', rounded(art, '#5a2f1c'))
  art.stroke('M-19-36L-16-8', clear('#ffffff', 0.8), 1.6)
  art.stroke('M24-34Q42-32 36-16Q32-8 22-10', clear('#eaf6fb', 0.85), 3.4)
  art.rect(-27, -45, 54, 5, '#b98b5e', { rx: 2.5 })
  art.path('M-30-80H30L9-45H-9Z', rounded(art, colour))
  art.ellipse(0, -80, 30, 5.4, '#f6efe3')
  art.ellipse(0, -79, 24, 3.8, '#4a2617')
  art.stroke('M-8-92Q-14-100-8-108T-8-122M8-90Q2-100 8-110T6-126', clear('#ffffff', 0.45), 2.4)
}

export const cup: Prop = (art, colour) => {
  art.ellipse(0, -2, 34, 5.6, darken(colour, 0.12))
  art.ellipse(0, -3.4, 34, 5.6, lighten(colour, 0.25))
  art.stroke('M21-32C40-34 38-10 17-12', darken(colour, 0.08), 4.6)
  art.path('M-24-38H24C24-14 16-5 0-5S-24-14-24-38Z', rounded(art, colour))
  art.ellipse(0, -38, 24, 5, lighten(colour, 0.5))
  art.ellipse(0, -37.4, 20.6, 3.8, '#6b3c22')
  art.ellipse(-2, -37.6, 9, 1.7, '#e2b98c')
}

export const robotArm: Prop = (art, colour) => {
  const steel = '#3a4258'
  art.path('M-24 0L-19-14H19L24 0Z', rounded(art, steel))
  art.rect(-15, -26, 30, 14, rounded(art, colour), { rx: 3 })
  // The limbs form a chain in which each one starts at the end of the one before. The pale stripes
  // follow the first two, moved 2 units left or up. A moved joint must also move in the list of
  // discs, and the last end, (42, -76), is where the gripper starts.
  drawLimb(art, [0, -28], [-20, -74], 9.5, 7.4, colour)
  drawLimb(art, [-2, -28], [-22, -74], 3, 2.4, lighten(colour, 0.4))
  drawLimb(art, [-20, -74], [26, -96], 7.6, 5.2, colour)
  drawLimb(art, [-20, -76], [26, -98], 2.2, 1.6, lighten(colour, 0.4))
  drawLimb(art, [26, -96], [42, -76], 4.8, 3.8, steel)
  // The discs cover the seams between limbs, and their parts scale with `r`: a radius of 9 gives
  // an inner disc of 4.95 and a highlight of 2.25, shifted 1.35 left and up.
  for (const [x, y, r] of [
    [0, -28, 9],
    [-20, -74, 8.4],
    [26, -96, 6],
  ]) {
    art.circle(x, y, r, steel)
    art.circle(x, y, r * 0.55, '#8c97b3')
    art.circle(x - r * 0.15, y - r * 0.15, r * 0.25, '#e8edf7')
  }
  art.stroke('M42-76L37-66M42-76L50-68M37-66L40-60M50-68L46-61', '#20242f', 2.8)
  art.stroke('M-9-24Q-44-52-24-82Q-8-108 24-102', '#20242f', 1.5)
}

export const machine: Prop = (art, colour) => {
  art.rect(-62, -92, 124, 92, art.fade([lighten(colour, 0.5), colour], [1, 0.4]), { rx: 4 })
  art.rect(-62, -12, 124, 12, '#2a3042')
  art.rect(30, -92, 32, 80, art.fade(['#f6f7fa', '#cfd5e0'], [1, 0]))
  art.rect(-52, -80, 74, 56, '#161c2e', { rx: 3 })
  art.rect(-49, -77, 68, 50, art.fade(['#35548a', '#1a2440']), { rx: 2 })
  art.glow(-14, -42, 24, 20, '#ffd27a', 0.9)
  art.rect(-17, -77, 9, 24, rounded(art, '#aeb7c8'))
  // The tool tapers to a point at (-12.5, -44). The sparks start beside it at (-12, -44) and the
  // glow is centred close by, so these move together.
  art.path('M-15-53H-10L-12.5-44Z', '#f4f6fb')
  art.rect(-34, -38, 44, 8, rounded(art, '#7d88a0'))
  art.stroke('M-12-44L-22-50M-12-44L-1-51M-12-44L-24-42M-12-44L2-43', '#ffe9ad', 0.9)
  art.path('M-47-75H-22L-42-29H-47Z', clear('#ffffff', 0.14))
  art.rect(37, -80, 18, 14, '#12203c', { rx: 1.5 })
  art.stroke('M40-75H51M40-71H47', '#53d6ff', 1.2)
  for (const [i, light] of ['#39c98a', '#ffb545', '#ff5b5b'].entries())
    art.circle(40 + i * 6, -58, 1.9, light)
  art.rect(44, -106, 4, 14, '#8c97b3')
  art.rect(42, -116, 8, 5, '#ff5b5b', { rx: 1 })
  art.rect(42, -111, 8, 5, '#39c98a', { rx: 1 })
}

export const charger: Prop = (art, colour) => {
  // Painted before the body, which spans x -20 to 20, so the cable's start at x 16 is hidden and
  // it seems to come from behind.
  art.stroke('M16-62C44-60 40-6 62-12C74-16 60-38 54-44', '#1d2233', 3.6)
  art.rect(-20, -100, 40, 100, art.fade(['#ffffff', '#eef1f6', '#b9c2d2'], [1, 0]), { rx: 8 })
  art.rect(-20, -100, 9, 100, colour, { rx: 4 })
  art.rect(-6, -90, 21, 27, '#101a30', { rx: 3 })
  art.stroke('M5-86L1-77H8L4-68', '#5effc0', 2.2)
  art.rect(-6, -56, 21, 2.6, '#5effc0', { rx: 1.3 })
  art.glow(4, -55, 26, 12, '#5effc0', 0.5)
  art.rect(8, -49, 10, 17, '#262d42', { rx: 3 })
  art.ellipse(0, 0, 26, 3, '#6d768c')
}

export const fabricRolls: Prop = (art, colour) => {
  const tints = [
    colour,
    '#efe5d4',
    mix(colour, '#e9a15f', 0.6),
    darken(colour, 0.4),
    '#c9d4cf',
    lighten(colour, 0.35),
  ]
  // Rows of four, three and two. Neighbours are 30 apart, twice the radius of 15, so they touch;
  // each higher row shifts by 15 and rises by 26 to rest in the gaps. The lowest centres are one
  // radius above the ground.
  const spots = [
    [-44, -15],
    [-14, -15],
    [16, -15],
    [46, -15],
    [-29, -41],
    [1, -41],
    [31, -41],
    [-14, -67],
    [16, -67],
  ]
  spots.forEach(([x, y], i) => {
    // With six tints for nine rolls the index wraps round: the last three rolls repeat the first
    // three tints.
    const tint = tints[i % tints.length]
    art.circle(x, y, 15, art.radial([lighten(tint, 0.25), tint, darken(tint, 0.32)], [0.35, 0.3], 0.75))
    for (const r of [11.6, 8.6])
      art.circle(x, y, r, 'none', { stroke: darken(tint, 0.22), 'stroke-width': 0.8 })
    art.circle(x, y, 5, '#d9bd93')
    art.circle(x, y, 3.4, '#4f3a28')
  })
}

export const chair: Prop = (art, colour) => {
  art.stroke('M-26-34L-34 0M26-34L34 0M-16-32L-14 0M18-32L16 0', '#9a6b42', 3.4)
  art.path(
    'M-32-44C-36-92-20-100 0-100S36-92 32-44Z',
    art.fade([lighten(colour, 0.2), darken(colour, 0.2)], [1, 0.6]),
  )
  art.path(
    'M-38-62Q-30-70-26-56L-24-40H24L26-56Q30-70 38-62Q38-30 26-28H-26Q-38-30-38-62Z',
    rounded(art, colour),
  )
  // The back ends at y -44 and the seat begins at -40. The cushion spans -50 to -37 and closes
  // that gap.
  art.rect(-26, -50, 52, 13, lighten(colour, 0.22), { rx: 6 })
}

export const bottles: Prop = (art, colour) => {
  const one = (x: number, width: number, height: number, tint: string, cap: string): void => {
    art.rect(x - width / 2, -height, width, height, rounded(art, tint), { rx: 4 })
    // The cap is 14 high but starts 13 above the bottle, so it overlaps by 1 unit and leaves no
    // seam.
    art.rect(x - width / 4, -height - 13, width / 2, 14, rounded(art, cap), { rx: 1.6 })
    art.rect(x - width / 2 + 4, -height * 0.66, width - 8, height * 0.34, clear('#ffffff', 0.75), { rx: 1 })
    art.stroke(
      `M${x - width / 4} ${-height * 0.54}h${width / 2}M${x - width / 4} ${-height * 0.46}h${width / 3}`,
      darken(tint, 0.4),
      1,
    )
  }
  one(-25, 26, 62, colour, '#d9b77a')
  one(24, 30, 44, lighten(colour, 0.4), '#f3ece0')
  one(0, 24, 86, mix(colour, '#f3d9c0', 0.55), '#2c2a33')
}

export const drone: Prop = (art, colour) => {
  // The lowest part of the drone is about 37 units up, so this shadow on the ground is what makes
  // it hover.
  art.shadow(0, 0, 46, 6, 0.4)
  for (const [x, y] of [
    [-40, -66],
    [40, -66],
    [-30, -52],
    [30, -52],
  ]) {
    drawLimb(art, [0, -52], [x, y], 4, 2.4, darken(colour, 0.15))
    art.ellipse(x, y - 5, 22, 3, clear('#d6e4f5', 0.6))
    art.rect(x - 2, y - 6, 4, 8, '#252b3c', { rx: 1 })
  }
  art.path('M-20-58Q0-70 20-58L15-44Q0-38-15-44Z', rounded(art, colour))
  art.circle(0, -44, 6.4, '#1a2030')
  art.circle(0, -44, 3.4, '#4a7bd0')
  art.circle(-1.4, -45.4, 1.1, '#ffffff')
}

export const bear: Prop = (art, colour) => {
  const fur = (x: number, y: number, rx: number, ry: number, tint = colour): void =>
    art.ellipse(x, y, rx, ry, art.radial([lighten(tint, 0.3), tint, darken(tint, 0.26)], [0.38, 0.3], 0.72))
  // Ears and arms are mirrored by `side` and painted before body and head, which cover their inner
  // edges.
  for (const side of [-1, 1]) {
    fur(side * 17, -91, 8, 8)
    fur(side * 17, -91, 4.2, 4.2, lighten(colour, 0.5))
    fur(side * 28, -40, 9, 15)
  }
  fur(0, -32, 27, 29)
  fur(0, -30, 16, 19, lighten(colour, 0.45))
  fur(-19, -8, 13, 9.4)
  fur(19, -8, 13, 9.4)
  fur(0, -74, 25, 22)
  fur(0, -67, 11, 8.4, lighten(colour, 0.6))
  art.ellipse(0, -71, 3.4, 2.4, '#33222a')
  art.stroke('M-4-65Q0-61.6 4-65', '#33222a', 1.3)
  art.circle(-10, -77, 2.3, '#33222a')
  art.circle(10, -77, 2.3, '#33222a')
  art.path('M-13-54L0-50L13-54L12-45L0-50L-12-45Z', '#0052ff')
}

export const parcels: Prop = (art, colour) => {
  const one = (x: number, y: number, width: number, height: number, tint: string, tape: string): void => {
    art.rect(x, y - height, width, height, art.fade([lighten(tint, 0.2), darken(tint, 0.12)], [1, 0.5]), {
      rx: 1.5,
    })
    art.rect(x + width * 0.42, y - height, width * 0.16, height, tape)
    // The label ends at 4 + 0.24 of the width and the tape starts at 0.42 of it, so they stay
    // apart for parcels wider than about 22 units.
    art.rect(x + 4, y - 13, width * 0.24, 8, clear('#ffffff', 0.7), { rx: 1 })
  }
  one(-46, 0, 56, 44, '#c99a68', '#e4c297')
  one(12, 0, 38, 32, colour, lighten(colour, 0.45))
  // `y` is the underside of a parcel, so -44 rests this one on the first, which is 44 high. The
  // last one rests on the second in the same way, at -32.
  one(-34, -44, 44, 30, lighten(colour, 0.2), '#ffffff')
  one(16, -32, 30, 22, '#d9b184', '#efd6b3')
}

export const solarPanel: Prop = (art, colour) => {
  art.stroke('M-26 0L-8-44M34 0L22-54M-26 0H34', '#8b95aa', 3)
  art.polygon(
    [
      [-54, -28],
      [26, -28],
      [54, -94],
      [-24, -94],
    ],
    darken(colour, 0.5),
  )
  for (let row = 0; row < 4; row++) {
    for (let column = 0; column < 5; column++) {
      // Maps grid cells to the tilted panel: one row up is 15 units higher and 7.1 further right.
      // Corner (0, 0) is (-51, -31) and corner (5, 4) is (52.4, -91), just inside the frame.
      const corner = (x: number, y: number): [number, number] => [-51 + x * 15 + y * 7.1, -31 - y * 15]
      const tint = mix(colour, '#8fd0ff', (column + row) / 14)
      // A cell covers 0.06 to 0.94 of its square, which leaves 1.8 units between neighbours where
      // the dark frame shows as grid lines.
      const [x, y] = [column + 0.06, row + 0.06]
      art.polygon([corner(x, y), corner(x + 0.88, y), corner(x + 0.88, y + 0.88), corner(x, y + 0.88)], tint)
    }
  }
  art.polygon(
    [
      [-20, -28],
      [-4, -28],
      [24, -94],
      [10, -94],
    ],
    clear('#ffffff', 0.18),
  )
}

export const fruit: Prop = (art) => {
  const ball = (x: number, y: number, r: number, tint: string): void => {
    art.circle(x, y, r, art.radial([lighten(tint, 0.45), tint, darken(tint, 0.3)], [0.34, 0.3], 0.75))
    art.stroke(`M${x} ${y - r + 1}q1-5 4-7`, '#5a4023', 1.6)
  }
  ball(-18, -48, 17, '#ff8a3c')
  ball(14, -50, 19, '#e5483f')
  ball(0, -66, 16, '#f7b733')
  ball(30, -42, 13, '#8fb843')
  ball(-34, -42, 13, '#9a3b6b')
  // The bowl comes last to cover the undersides of the fruit that dips below its rim at y -40.
  art.path('M-50-40H50C48-12 28-4 0-4S-48-12-50-40Z', rounded(art, '#efe4d3'))
  art.rect(-18, -6, 36, 6, '#d8c8b0', { rx: 2 })
}
