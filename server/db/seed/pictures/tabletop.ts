/*
 * Paints a table from above and the objects lying on it. `drawTabletop` lays the surface, places
 * each object and finally washes light over the whole picture. An object knows nothing of its
 * place: it draws around the origin in its own units, and `art.at` moves, scales and turns it.
 * Inside an object the order of the calls is its layering, from the lowest part to the topmost, so
 * moving a line can hide a detail.
 */
import type { Art } from './art'
import { clear, darken, lighten, mix } from './colour'

/** An object seen from above, about 100 units wide, with its centre at the origin. */
export type Item = (art: Art, colour: string) => void

export interface Tabletop {
  /**
   * Cloth has no branch of its own below: it is the plain graded ground that the other two are
   * painted on.
   */
  table: 'wood' | 'cloth' | 'stone'
  colour: string
  /** Objects with their colour, position and size (as parts of the width) and rotation. */
  items: readonly (readonly [item: Item, colour: string, x: number, y: number, size: number, turn?: number])[]
}

/** Things on a table from straight above, in the light of a window to the left. */
export function drawTabletop(art: Art, { table, colour, items }: Tabletop): void {
  const { width, height, random } = art
  art.fill(art.fade([lighten(colour, 0.14), darken(colour, 0.1)], [1, 1]))
  if (table === 'wood') {
    const plank = width / 5
    for (let i = 0; i < 5; i++) {
      // Each plank is 3 units narrower than its share, so the ground shows through as a joint. In
      // a picture 1000 wide, planks of 197 start every 200.
      art.rect(
        i * plank,
        0,
        plank - 3,
        height,
        mix(colour, random.pick(['#ffffff', '#4a2a18']), random.between(0.02, 0.12)),
      )
      for (let grain = 0; grain < 7; grain++) {
        const x = i * plank + random.between(6, plank - 10)
        const bend = random.between(-9, 9)
        // The two control points pull in opposite directions, which makes a slight S. Even a bend
        // of 9 moves the line less than 3 units aside, so the grain stays within its plank.
        art.stroke(
          `M${x} 0C${x + bend} ${height * 0.3} ${x - bend} ${height * 0.6} ${x} ${height}`,
          darken(colour, 0.3),
          1.2,
          { opacity: 0.22 },
        )
      }
    }
  } else if (table === 'stone') {
    const chips = [lighten(colour, 0.5), darken(colour, 0.25), '#d98a6b', '#6f8f8a', '#e6c07a']
    for (let i = 0; i < 240; i++) {
      // Radii are in picture units and the number is fixed, so a larger picture gets sparser
      // chips, not bigger ones.
      art.ellipse(
        random.between(0, width),
        random.between(0, height),
        random.between(2, 11),
        random.between(2, 7),
        random.pick(chips),
        { opacity: 0.65 },
      )
    }
  }
  for (const [item, tint, x, y, size, turn = 0] of items) {
    const scale = (size * width) / 100
    // `y` is multiplied by the width as well, so distances mean the same both ways. In a picture
    // 1000 by 750, the lower edge is at y = 0.75.
    const [left, top] = [x * width, y * width]
    // The lift grows with the object: a size of 0.3 in a width of 1000 gives 10.5 units and a
    // scale of 3.
    art.lifted(size * width * 0.035, () => art.at(left, top, scale, () => item(art, tint), turn))
  }
  // Has to come last, so that the warm light and the dark corner fall on the objects as well as on
  // the table. The middle stop, at 0.45, is fully clear.
  art.fill(art.fade([clear('#fff3d6', 0.3), [0.45, clear('#fff3d6', 0)], clear('#1c1430', 0.3)], [1, 0.8]))
}

const disc = (art: Art, r: number, fill: string): void => art.circle(0, 0, r, fill)

export const coffee: Item = (art, colour) => {
  disc(art, 50, art.radial([lighten(colour, 0.25), colour], [0.4, 0.4]))
  disc(art, 42, darken(colour, 0.06))
  // The handle goes in before the cup, which hides its inner end: it starts at 26 and the cup's
  // radius is 30.
  art.rect(26, -5, 20, 10, darken(colour, 0.12), { rx: 5 })
  disc(art, 30, lighten(colour, 0.4))
  disc(art, 26, art.radial(['#a8683c', '#7a4526'], [0.4, 0.4]))
  art.path('M0 17C-22 4-17-16-4-12Q0-10 0-6Q0-10 4-12C17-16 22 4 0 17Z', '#f6e3c8')
  // A smaller heart in the tone of the coffee, which turns the cream heart below it into an
  // outline.
  art.path('M0 10C-12 2-9-8 0-3C9-8 12 2 0 10Z', '#a8683c')
}

export const laptop: Item = (art, colour) => {
  art.rect(-50, -2, 100, 66, art.fade([lighten(colour, 0.2), darken(colour, 0.08)]), { rx: 4 })
  for (let row = 0; row < 4; row++)
    for (let key = 0; key < 13; key++) art.rect(-45 + key * 7, 4 + row * 6.6, 5.8, 5.2, '#2a2f3d', { rx: 1 })
  art.rect(-16, 36, 32, 22, darken(colour, 0.1), { rx: 2 })
  // Painted after the keyboard half and overlapping it by 2 units, so no gap opens at the hinge.
  art.rect(-50, -60, 100, 60, '#171c2a', { rx: 4 })
  art.rect(-46, -56, 92, 52, art.fade(['#eaf1ff', '#d3e0fb']))
  art.rect(-46, -56, 18, 52, '#2a62c9')
  // Every bar stands on y = -10 and grows upwards, so its top is at `-10 - high`.
  for (const [i, high] of [12, 20, 16, 28, 24, 34].entries())
    art.rect(-20 + i * 10, -10 - high, 6.4, high, i % 2 ? '#ff9a5c' : '#5c8df0', { rx: 1 })
  art.stroke('M-20-46H20M-20-41H6', '#8fa3c9', 2)
}

export const notebook: Item = (art, colour) => {
  art.rect(-36, -50, 72, 100, art.fade([lighten(colour, 0.15), darken(colour, 0.1)], [1, 1]), { rx: 4 })
  // The page stops one unit short of the cover's right edge, where a line of the cover stays
  // visible.
  art.rect(-33, -48, 68, 96, '#fdf9ef', { rx: 2 })
  for (let y = -36; y < 44; y += 9)
    art.stroke(`M-24 ${y}H${y % 2 ? 24 : 10}`, y > 0 ? '#dfd7c6' : '#6f7ea6', 1.4)
  art.circle(12, 24, 11, 'none', { stroke: '#ff7a45', 'stroke-width': 1.8 })
  art.stroke('M-14 30L0 18M12 14V34M2 24H22', '#ff7a45', 1.6)
  // The rings reach from -40 to -31 and so span the cover's left edge at -36 and the page's at
  // -33.
  for (let y = -44; y < 48; y += 8) art.rect(-40, y, 9, 2.6, '#8a90a0', { rx: 1.3 })
}

export const badge: Item = (art, colour) => {
  // The strap comes first, so the clip and the card cover its two ends. It reaches up to about
  // -118, well beyond the usual 100 units.
  art.stroke('M-8-30C-60-70-40-120 0-118S60-70 8-30', colour, 7)
  art.rect(-9, -38, 18, 12, '#aab2c2', { rx: 3 })
  art.rect(-34, -28, 68, 92, '#ffffff', { rx: 6 })
  // Repeats the card's upper corners with the same radius of 6, otherwise the colour would stick
  // out past them.
  art.path('M-34-22Q-34-28-28-28H28Q34-28 34-22V4H-34Z', colour)
  art.circle(0, -12, 8, '#ffffff')
  art.rect(-20, 14, 40, 7, '#2a3148', { rx: 2 })
  art.rect(-14, 26, 28, 4, '#a9b2c6', { rx: 2 })
  drawCode(art, -10, 36, 20)
}

function drawCode(art: Art, x: number, y: number, size: number): void {
  const cell = size / 7
  for (let row = 0; row < 7; row++) {
    for (let column = 0; column < 7; column++) {
      // True in three blocks of 3 by 3 cells: top left, top right and bottom left. Row 3 and
      // column 3 separate them.
      const corner = (row < 3 || row > 3) && (column < 3 || (column > 3 && row < 3))
      // In a corner block only the middle cell stays empty (row 1 or 5 with column 1 or 5), which
      // leaves a ring. The other 22 cells are filled at random, so the pattern carries no data.
      if (corner ? row % 4 !== 1 || column % 4 !== 1 : art.random.chance(0.5))
        art.rect(x + column * cell, y + row * cell, cell, cell, '#1c2233')
    }
  }
}

export const phone: Item = (art, colour) => {
  art.rect(-25, -50, 50, 100, '#161a26', { rx: 8 })
  art.rect(-22.4, -47, 44.8, 94, art.fade([lighten(colour, 0.4), colour]), { rx: 6 })
  art.rect(-18, -38, 17, 22, '#ffffff', { rx: 2 })
  art.rect(2, -38, 16, 28, '#ffe2b8', { rx: 2 })
  // The tiles form two columns with 3 units between one tile and the next: the left one above ends
  // at -16 and this one starts at -13.
  art.rect(-18, -13, 17, 28, '#ffd0c4', { rx: 2 })
  art.rect(2, -7, 16, 20, '#d9e6ff', { rx: 2 })
  art.rect(-18, 30, 36, 9, clear('#ffffff', 0.8), { rx: 4.5 })
}

export const passport: Item = (art, colour) => {
  art.rect(-35, -50, 70, 100, art.fade([lighten(colour, 0.1), darken(colour, 0.22)], [1, 1]), { rx: 5 })
  const gold = { stroke: '#e8c46a', 'stroke-width': 1.8 }
  art.circle(0, -6, 17, 'none', gold)
  art.ellipse(0, -6, 8, 17, 'none', gold)
  // The two outer parallels lie 9 units from the globe's centre. Half a chord there is √(17² - 9²)
  // ≈ 14.4, so lines to 14.6 end within the ring's stroke.
  art.stroke('M-17-6H17M-14.6-15H14.6M-14.6 3H14.6M-18-34H18M-12 30H12M-7 37H7', '#e8c46a', 1.8)
}

export const boardingPass: Item = (art, colour) => {
  art.path('M-64-28H26A5 5 0 0 0 36-28H64V28H36A5 5 0 0 0 26 28H-64Z', '#fffdf7')
  // Follows the same upper notch as the paper, so that the coloured strip leaves it open. The
  // dotted line at x = 31 runs between the middles of both notches.
  art.path('M-64-28H26A5 5 0 0 0 36-28H64V-13H-64Z', colour)
  art.stroke('M31-22V24', '#c9cdd8', 1.2, { 'stroke-dasharray': '1 4' })
  art.path('M-8 5L6-1Q12-3 12 0T8 4L-4 9L-12 21H-16L-12 10L-22 12L-26 16H-29L-27 9L-30 3H-27L-22 7Z', colour)
  art.rect(-56, -4, 22, 6, '#2a3148', { rx: 1.5 })
  art.rect(-56, 8, 16, 3, '#b3bacb', { rx: 1.5 })
  art.rect(-56, 15, 19, 3, '#b3bacb', { rx: 1.5 })
  // Every third bar is 1.5 wide and the others 0.9, at a steady pitch of 1.9.
  for (let i = 0; i < 11; i++) art.rect(40 + i * 1.9, -5, i % 3 ? 0.9 : 1.5, 26, '#1c2233')
}

export const cityMap: Item = (art, colour) => {
  // The zigzag outline has its corners at x = -20 and 20, where the sheet folds. Everything in the
  // group is cut to it, so roads and water may run past the edge.
  art.group({ 'clip-path': art.clip('M-60-48L-20-42L20-48L60-42V48L20 42L-20 48L-60 42Z') }, () => {
    art.rect(-60, -50, 120, 100, '#f1ecdf')
    art.path('M-60 10C-30-4-20 30 10 16S40-20 62-14V6C40 0 34 38 8 38S-30 22-60 32Z', '#9fcbe8')
    art.rect(-52, -40, 26, 22, '#b9d8a8', { rx: 3 })
    art.rect(26, 14, 30, 24, '#b9d8a8', { rx: 3 })
    art.stroke('M-60-8L62-38M-20-50L-8 50M22-50L34 50M-60-28L60 2', '#ffffff', 4)
    art.stroke('M-40 30L-14-4L10-26L42-34', colour, 2.6, { 'stroke-dasharray': '4 5' })
    // Shades the middle panel between the two folds, above roads and route, so the sheet looks
    // creased.
    art.polygon(
      [
        [-20, -50],
        [20, -50],
        [20, 50],
        [-20, 50],
      ],
      clear('#3a2f5c', 0.07),
    )
  })
  // Drawn outside the clipped group, because its head rises above the sheet. Its tip is at 42,
  // -34, where the dashed route ends.
  art.path('M42-34C34-46 34-56 42-56S50-46 42-34Z', '#ff4757')
  art.circle(42, -49, 3, '#ffffff')
}

export const cards: Item = (art, colour) => {
  for (const [i, tint] of ['#ffffff', colour, '#f6efe2'].entries()) {
    art.at(
      i * 9 - 9,
      i * 7 - 7,
      1,
      () => {
        // Lies one unit lower than the card above it, so a thin darker edge shows below.
        art.rect(-44, -26, 88, 52, darken(tint, 0.1), { rx: 2 })
        art.rect(-44, -27, 88, 52, tint, { rx: 2 })
        const ink = i === 1 ? '#ffffff' : '#2a3148'
        art.circle(-28, -10, 7, i === 1 ? '#ffc46b' : colour)
        art.rect(-34, 6, 32, 4.4, ink, { rx: 2 })
        art.rect(-34, 14, 22, 2.8, ink, { rx: 1.4, opacity: 0.5 })
      },
      i * 13 - 20,
    )
  }
}

export const pen: Item = (art, colour) => {
  art.rect(-50, -3.4, 82, 6.8, art.fade([lighten(colour, 0.4), colour, darken(colour, 0.3)]), { rx: 3 })
  art.path('M32-3L48 0L32 3Z', '#c8cdd8')
  // Its lower side meets the barrel's upper side at y = -3.4.
  art.rect(-46, -6, 24, 2.6, '#d9b77a', { rx: 1 })
}

export const glasses: Item = (art, colour) => {
  for (const side of [-1, 1]) {
    art.circle(side * 26, 0, 19, clear('#dcecff', 0.5), { stroke: colour, 'stroke-width': 4.4 })
    // The minus before 6, 30 and 44 is both sign and separator, as path syntax allows: side 1
    // gives `M44-6Q50-30 32-44`.
    art.stroke(`M${side * 44}-6Q${side * 50}-30 ${side * 32}-44`, colour, 3.6)
  }
  art.stroke('M-8-4Q0-9 8-4', colour, 4)
}

export const noodles: Item = (art, colour) => {
  const { random } = art
  disc(art, 50, art.radial([lighten(colour, 0.35), colour, darken(colour, 0.25)], [0.4, 0.35], 0.7))
  disc(art, 43, art.radial(['#f0a04a', '#c2601f'], [0.42, 0.4], 0.6))
  // The noodles go in before meat, egg and herbs, which lie on top of them.
  for (let i = 0; i < 30; i++) {
    const [x, y] = [random.between(-24, 14), random.between(-20, 26)]
    art.stroke(
      `M${x} ${y}q${random.between(4, 16)} ${random.between(-16, 16)} ${random.between(12, 26)} ${random.between(-5, 5)}`,
      random.pick(['#ffe9b5', '#fbd88e', '#fff1cc']),
      2.4,
    )
  }
  for (const [x, y, turn] of [
    [-16, -20, 20],
    [2, -26, 40],
    [-26, -4, -10],
  ]) {
    art.at(
      x,
      y,
      1,
      () => {
        art.ellipse(0, 0, 14, 9, '#8a4326')
        art.ellipse(-1, -1.4, 11, 6, '#b8663c')
        art.stroke('M-8 0Q0-4 8 0', '#e0a078', 1.4)
      },
      turn,
    )
  }
  art.ellipse(22, -12, 11, 13, '#fffaf0')
  art.circle(22, -10, 6.4, art.radial(['#ffc94a', '#f08a1f'], [0.4, 0.35]))
  for (let i = 0; i < 26; i++)
    art.circle(
      random.between(-26, 30),
      random.between(-4, 30),
      random.between(1.1, 2.2),
      random.pick(['#5fae4b', '#8fd06a', '#e5483f']),
    )
  for (const x of [-3, 3])
    art.rect(x - 1.5 + 28, -66, 3, 128, '#7a3b2a', { rx: 1.5, transform: 'rotate(34)' })
}

export const dumplings: Item = (art, colour) => {
  disc(
    art,
    50,
    art.radial([
      [0.8, lighten(colour, 0.2)],
      [1, darken(colour, 0.3)],
    ]),
  )
  disc(art, 43, darken(colour, 0.25))
  for (let x = -40; x < 42; x += 6)
    art.stroke(`M${x}-${Math.sqrt(1764 - x * x)}V${Math.sqrt(1764 - x * x)}`, lighten(colour, 0.15), 3.4)
  for (let i = 0; i < 7; i++) {
    const angle = (i * Math.PI) / 3
    // Six dumplings form a ring, 60 degrees apart, and the seventh sits in the middle. Neighbours
    // are 26 apart and 24.8 wide, so they nearly touch.
    const [x, y] = i === 6 ? [0, 0] : [Math.cos(angle) * 26, Math.sin(angle) * 26]
    art.circle(x, y, 12.4, art.radial(['#ffffff', '#f6ecdc', '#d3c0a6'], [0.4, 0.35], 0.75))
    for (let fold = 0; fold < 9; fold++) {
      const turn = (fold * Math.PI) / 4.5
      // The control point lies 2 units beside the fold's straight line, so all nine folds curl the
      // same way.
      art.stroke(
        `M${x} ${y}q${Math.cos(turn) * 4 + Math.sin(turn) * 2} ${Math.sin(turn) * 4 - Math.cos(turn) * 2} ${Math.cos(turn) * 9} ${Math.sin(turn) * 9}`,
        '#d6c4aa',
        1,
      )
    }
  }
}

export const swatches: Item = (art, colour) => {
  for (let i = 0; i < 7; i++) {
    // All strips turn about the same point, from -52 to 50 degrees in steps of 17, and so open as
    // a fan.
    art.at(
      0,
      44,
      1,
      () => {
        const tint = mix(colour, ['#f3d9b8', '#2b3a67', '#d9603f'][i % 3], i / 9 + 0.1)
        art.rect(-13, -96, 26, 100, lighten(tint, 0.1), { rx: 2 })
        art.rect(-13, -14, 26, 18, '#fffaf0', { rx: 2 })
        for (let y = -92; y < -16; y += 5)
          art.stroke(`M-11 ${y}h22`, darken(tint, 0.2), 0.7, { opacity: 0.5 })
      },
      i * 17 - 52,
    )
  }
  // Comes last, so it sits on the whole stack near the pivot.
  art.circle(0, 40, 3.4, '#d9b77a')
}

export const leafSprig: Item = (art, colour) => {
  art.stroke('M0 50Q8 0 0-50', darken(colour, 0.3), 2)
  for (let y = -40; y < 40; y += 13) {
    for (const side of [-1, 1])
      art.path(
        `M4 ${y + 8}Q${side * 22} ${y + 6} ${side * 34} ${y - 12}Q${side * 8} ${y - 14} 4 ${y + 8}Z`,
        side < 0 ? lighten(colour, 0.14) : colour,
      )
  }
}
