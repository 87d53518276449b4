const ratios = new Map<string, number>()

/** The shapes (width divided by height) of the covers seen in this run: a card that is drawn again has its height at once. */
export const coverRatios = {
  of: (src: string): number | undefined => ratios.get(src),
  note: (src: string, ratio: number): void => void ratios.set(src, ratio),
}
