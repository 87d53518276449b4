/*
 * Builds people as flat vector figures. `someone` rolls a random description, which the caller can
 * partly fix, and `drawFigure` turns it into shapes: it looks up the joints of the pose and paints
 * limbs, torso, head and item from back to front. The private painters work in the figure's own
 * units, with the soles near y 0, the crown near -100 and up being negative, so they only make
 * sense inside the scaled group that `drawFigure` opens. They keep no state; paint order alone
 * decides what covers what.
 */
import type { Art, Point } from './art'
import { clear, darken, lighten, mix } from './colour'
import type { Random } from './random'

export const SKINS = ['#f3cdb0', '#eab98f', '#e0a67c', '#c98b62', '#f7d9c4', '#8d5a3b', '#5e3a26']
const HAIR = [
  '#1d1a24',
  '#2b211f',
  '#3d2a22',
  '#17161f',
  '#5b3b27',
  '#241d20',
  '#1a1820',
  '#332622',
  '#8a8790',
]
const TOPS = [
  '#2b3a67',
  '#e8e4dc',
  '#c8553d',
  '#3f7d6e',
  '#d9a441',
  '#20222f',
  '#8fa9c9',
  '#b76e79',
  '#f4f2ee',
]
const BOTTOMS = ['#23263a', '#3a3f55', '#c9b99b', '#5a5f73', '#1b1d2a', '#8a6f5a']

/**
 * Index 0 is the far side of the body, painted earlier and darker, and index 1 the near side;
 * swapping a pair would put the wrong limb in front.
 */
interface Pose {
  knees: readonly [Point, Point]
  feet: readonly [Point, Point]
  elbows: readonly [Point, Point]
  hands: readonly [Point, Point]
}

/** Joints of a figure 100 units tall that stands on the origin. */
const POSES = {
  stand: {
    knees: [
      [-5.2, -27],
      [5.2, -27],
    ],
    feet: [
      [-5.6, -3],
      [6, -3],
    ],
    elbows: [
      [-13.5, -65],
      [13.5, -65],
    ],
    hands: [
      [-13, -49],
      [13, -49],
    ],
  },
  walk: {
    knees: [
      [-4, -28],
      [6.5, -28],
    ],
    feet: [
      [-12, -6],
      [9, -3],
    ],
    elbows: [
      [-13, -65],
      [12, -64],
    ],
    hands: [
      [-8, -51],
      [17, -53],
    ],
  },
  talk: {
    knees: [
      [-5, -27],
      [5.5, -27],
    ],
    feet: [
      [-7, -3],
      [6.5, -3],
    ],
    elbows: [
      [-13.5, -65],
      [14.5, -66],
    ],
    hands: [
      [-12, -49],
      [21, -75],
    ],
  },
  phone: {
    knees: [
      [-5, -27],
      [5, -27],
    ],
    feet: [
      [-5.5, -3],
      [6.5, -3],
    ],
    elbows: [
      [-12.5, -64],
      [13, -64],
    ],
    hands: [
      [3, -66],
      [6, -69],
    ],
  },
  point: {
    knees: [
      [-5, -27],
      [5.5, -27],
    ],
    feet: [
      [-6, -3],
      [7, -3],
    ],
    elbows: [
      [-13.5, -65],
      [17, -78],
    ],
    hands: [
      [-12, -49],
      [29, -86],
    ],
  },
} satisfies Record<string, Pose>

/**
 * `Figure` takes its union from this list. A new item also needs a branch in `drawFigure`, or it
 * leaves no mark, just like `none`.
 */
const ITEMS = ['none', 'badge', 'tote', 'backpack', 'case'] as const
const CUTS = ['short', 'bob', 'long', 'bun', 'side'] as const

export interface Figure {
  pose: keyof typeof POSES
  skin: string
  hair: string
  cut: (typeof CUTS)[number]
  top: string
  bottom: string
  item: (typeof ITEMS)[number]
  coat: boolean
  skirt: boolean
  /** Seen from behind. */
  away: boolean
}

/**
 * Wishes are spread last, so they override what was rolled. `walk` is listed twice and takes two
 * of the five places, while `point` is not in the list and comes only from a wish. A skirt is
 * considered only after a long or bun cut was rolled, which is why `cut` is picked ahead of the
 * object.
 */
export function someone(random: Random, wishes: Partial<Figure> = {}): Figure {
  const cut = random.pick(CUTS)
  return {
    pose: random.pick(['stand', 'walk', 'talk', 'phone', 'walk'] as const),
    skin: random.pick(SKINS.slice(0, 6)),
    hair: random.pick(HAIR),
    cut,
    top: random.pick(TOPS),
    bottom: random.pick(BOTTOMS),
    item: random.pick(ITEMS),
    coat: random.chance(0.3),
    skirt: (cut === 'long' || cut === 'bun') && random.chance(0.45),
    away: random.chance(0.35),
    ...wishes,
  }
}

/** A person whose feet stand at (x, y); turned to the left when `flip` is set. */
export function drawFigure(art: Art, x: number, y: number, height: number, who: Figure, flip = false): void {
  const scale = height / 100
  art.shadow(x, y, height * 0.2, height * 0.035, 0.45)
  // A negative x scale mirrors the figure about its own standing point, item included. The shadow
  // stays outside because its sizes are already in canvas units.
  art.at(x, y, [flip ? -scale : scale, scale], () => {
    const { knees, feet, elbows, hands } = POSES[who.pose]
    if (who.item === 'case') drawCase(art)
    // The far arm goes under legs and torso and the near arm over them. The tote comes last
    // because it hangs from the near hand.
    drawArm(art, who, elbows[0], hands[0], -1)
    drawLegs(art, who, knees, feet)
    drawTorso(art, who)
    drawHead(art, who)
    if (who.item === 'backpack' && who.away) drawBackpack(art)
    if (who.item === 'badge' && !who.away) drawBadge(art)
    drawArm(art, who, elbows[1], hands[1], 1)
    if (who.item === 'tote') drawTote(art, hands[1])
  })
}

/** A limb that grows thinner from one joint to the next. */
export function drawLimb(art: Art, from: Point, to: Point, thick: number, thin: number, fill: string): void {
  const [dx, dy] = [to[0] - from[0], to[1] - from[1]]
  // Two joints at the same point would give length 0 and put NaN into the path, so 1 takes its
  // place.
  const length = Math.hypot(dx, dy) || 1
  // The unit normal of the limb. For the neck, from (0, -88) to (0, -82.5), it is (-1, 0), so the
  // corners at the upper end lie at x -2.5 and 2.5.
  const [nx, ny] = [-dy / length, dx / length]
  const corner = ([x, y]: Point, r: number): string => `${(x + nx * r).toFixed(2)} ${(y + ny * r).toFixed(2)}`
  art.path(
    `M${corner(from, thick)}L${corner(to, thin)}A${thin} ${thin} 0 0 0 ${corner(to, -thin)}` +
      `L${corner(from, -thick)}A${thick} ${thick} 0 0 0 ${corner(from, thick)}Z`,
    fill,
  )
}

function drawLegs(art: Art, who: Figure, knees: Pose['knees'], feet: Pose['feet']): void {
  const bare = who.skirt ? who.skin : who.bottom
  knees.forEach((knee, i) => {
    const tint = i === 0 ? darken(bare, 0.16) : bare
    const hip: Point = [i === 0 ? -3.6 : 3.6, -50]
    drawLimb(art, hip, knee, who.skirt ? 4 : 5.4, who.skirt ? 3 : 4.2, tint)
    drawLimb(art, knee, feet[i], who.skirt ? 3 : 4.2, who.skirt ? 1.8 : 3, tint)
    const [x, y] = feet[i]
    // The sole lies 3 below the joint, so a foot at -3 touches the ground and the -6 in `walk`
    // leaves a raised heel. Toes point right, the side that `flip` reverses.
    art.path(`M${x - 2.6} ${y + 3}v-3.6q2.6-1.6 4.6 .4q4.6 .7 5 3.2z`, i === 0 ? '#1a1b28' : '#262839')
  })
  if (who.skirt) art.path('M-7.6-53Q0-56 7.6-53L10.6-29Q0-26-10.6-29Z', who.bottom)
}

function drawTorso(art: Art, who: Figure): void {
  const hem = who.coat ? -36 : -47
  const outline = `M-4-84Q-11.4-83-12-76L-9.4-60L-${who.coat ? 11 : 9} ${hem}Q0 ${hem + 2.4} ${who.coat ? 11 : 9} ${hem}L9.4-60L12-76Q11.4-83 4-84Q0-82-4-84Z`
  art.path(outline, who.top)
  art.path(
    outline,
    art.fade([clear('#ffffff', 0.16), [0.45, clear('#ffffff', 0)], clear('#10122e', 0.28)], [1, 0.35]),
  )
  if (who.away) return
  if (who.coat) {
    art.path('M-3.2-84L0-70L3.2-84Q0-82.4-3.2-84Z', lighten(mix(who.top, '#f7f3ea', 0.8), 0.3))
    art.stroke(`M0-70V${hem + 1}`, darken(who.top, 0.35), 0.7)
  } else {
    art.path('M-3.4-84Q0-79 3.4-84Q0-82-3.4-84Z', who.skin)
  }
}

function drawArm(art: Art, who: Figure, elbow: Point, hand: Point, side: number): void {
  const sleeve = darken(who.top, side < 0 ? 0.22 : 0.08)
  drawLimb(art, elbow, hand, 2.5, 1.9, sleeve)
  art.circle(hand[0], hand[1], 2.3, who.skin)
  // The upper arm comes after the forearm so that its thicker end hides the joint at the elbow.
  drawLimb(art, [side * 9, -79], elbow, 3.7, 2.7, sleeve)
  if (who.pose === 'phone' && side > 0) art.rect(hand[0] - 0.4, hand[1] - 6, 3.4, 6.4, '#14151f', { rx: 0.8 })
}

function drawHead(art: Art, who: Figure): void {
  const { skin, hair, cut, away } = who
  // Hair that falls behind the neck is painted before the head, or it would cover the face.
  if (cut === 'long') art.path('M-6.8-92Q-8-80-7-74Q0-71 7-74Q8-80 6.8-92Z', darken(hair, 0.1))
  if (cut === 'bob') art.path('M-7.2-93Q-8.4-85-6.8-83H6.8Q8.4-85 7.2-93Z', darken(hair, 0.1))
  drawLimb(art, [0, -88], [0, -82.5], 2.5, 2.8, darken(skin, 0.12))
  art.ellipse(0, -92, 5.3, 6.4, skin)
  if (cut === 'bun') art.circle(away ? 0 : -3, -101, 3.1, hair)
  if (away) {
    art.path('M-6-92Q-6.6-100 0-100Q6.6-100 6-92Q5.4-86 3-85H-3Q-5.4-86-6-92Z', hair)
    if (cut === 'long') art.path('M-6.6-92Q-7.4-80-6-73Q0-71 6-73Q7.4-80 6.6-92Z', hair)
    return
  }
  const fringe = cut === 'side' ? 'Q3-96-5-90.5' : 'Q1-95.6-5.2-91'
  art.path(`M-6-90Q-7.6-100 0-100Q7.4-99.6 6-90Q5.4-93 4.4-94.6${fringe}Z`, hair)
}

function drawBadge(art: Art): void {
  art.stroke('M-3.4-83L0-67L3.4-83', '#0052ff', 0.8)
  art.rect(-2.9, -67, 5.8, 7.6, '#ffffff', { rx: 0.8 })
  art.rect(-2.9, -67, 5.8, 2.4, '#ff7a45', { rx: 0.8 })
}

function drawTote(art: Art, [x, y]: Point): void {
  art.stroke(`M${x - 3} ${y + 8}Q${x} ${y - 6} ${x + 3} ${y + 8}`, '#e9dfc8', 0.9)
  art.path(`M${x - 6} ${y + 7}h12l1 15h-14z`, '#efe6d2')
  art.circle(x, y + 14, 3, '#0052ff')
}

function drawBackpack(art: Art): void {
  art.rect(-8, -82, 16, 24, '#2f3d5c', { rx: 5 })
  art.rect(-6, -69, 12, 9, '#3d4f76', { rx: 2.4 })
}

function drawCase(art: Art): void {
  // The handle ends at (-14, -50), next to the far hand of `stand` at (-13, -49).
  art.stroke('M-20-30V-50H-14', '#8b90a5', 1.2)
  art.rect(-26, -31, 13, 28, '#d96c4f', { rx: 2.6 })
  art.stroke('M-22.5-27V-8M-19.5-27V-8M-16.5-27V-8', '#b4543b', 0.8)
  art.circle(-23, -1.8, 1.8, '#20222f')
  art.circle(-16, -1.8, 1.8, '#20222f')
}
