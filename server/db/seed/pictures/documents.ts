/*
 * Draws three sample papers: both sides of an identity card and a licence. Each hands its paper
 * colours and a callback to onTable, which sets up the table, the tilt and the shadow, so the
 * callbacks work in the paper's own 900 × 567 units.
 */
import type { Art } from './art'

const INK = '#5d6b80'

/** A document of 900 × 567 on a table, photographed from above, with illegible text. */
function onTable(art: Art, paper: readonly string[], draw: () => void, blur = 0): void {
  // The paper starts at 150, 150 and is turned by 2 degrees, so the canvas must be well over 1050
  // × 717 to show it whole.
  art.fill(art.fade(['#8a7460', '#5d4a3c'], [1, 1]))
  for (let y = 40; y < art.height; y += 90) art.rect(0, y, art.width, 2, '#4a3a2f', { opacity: 0.35 })
  art.group(blur ? { filter: art.blur(blur) } : {}, () =>
    art.at(
      150,
      150,
      1,
      () => {
        // Only the bare sheet is lifted, because lifted runs its callback five times; the content
        // is drawn once, over the gradient sheet that covers this one.
        art.lifted(14, () => art.rect(0, 0, 900, 567, paper[0]!, { rx: 30 }))
        art.rect(0, 0, 900, 567, art.fade(paper, [1, 1]), { rx: 30 })
        draw()
      },
      2,
    ),
  )
  art.vignette(0.35)
}

/**
 * Bars stand in for text, one per width, `step` apart; with a single width the step has no effect.
 */
function lines(art: Art, x: number, y: number, widths: readonly number[], step = 62, height = 20): void {
  widths.forEach((width, i) => art.rect(x, y + i * step, width, height, INK, { rx: 6, opacity: 0.7 }))
}

/** The front of an identity card, in a blurred photo. */
export const drawCardFront = (art: Art): void =>
  onTable(
    art,
    ['#e9f2fb', '#cfe0ee'],
    () => {
      lines(art, 60, 70, [240, 170, 300, 430, 360])
      lines(art, 60, 470, [620], 0, 28)
      art.rect(620, 70, 220, 300, '#f6f8fb', { rx: 8 })
      art.circle(730, 185, 62, '#e8b796')
      art.path('M668 180a62 62 0 0 1 124 0q-20-36-62-36t-62 36Z', '#2a2430')
      art.path('M640 370q0-100 90-100t90 100Z', '#3b4c74')
    },
    9,
  )

export const drawCardBack = (art: Art): void =>
  onTable(art, ['#eaf3f6', '#d4e4ea'], () => {
    art.circle(150, 140, 72, '#d9584a')
    art.circle(150, 140, 52, '#efb94d')
    lines(art, 290, 80, [420, 500], 84, 44)
    lines(art, 200, 380, [380, 460], 74)
  })

export const drawLicence = (art: Art): void =>
  onTable(art, ['#fffaf0', '#f7ecd8'], () => {
    art.rect(24, 24, 852, 519, 'none', { stroke: '#c99b4d', 'stroke-width': 6, rx: 16 })
    art.circle(450, 92, 34, '#d9584a')
    lines(art, 310, 146, [280], 0, 40)
    lines(art, 80, 230, [330, 280, 350, 300, 240], 54)
    lines(art, 490, 230, [300, 330, 260], 54)
    art.circle(700, 440, 66, 'none', { stroke: '#d9584a', 'stroke-width': 8, opacity: 0.8 })
  })
