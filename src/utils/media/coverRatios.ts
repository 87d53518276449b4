const ratios = new Map<string, number>()

/** Aspect ratios (width / height) of known covers: cards that are rendered again don't shift the layout. */
export const coverRatios = {
  of: (src: string): number | undefined => ratios.get(src),
  note: (src: string, ratio: number): void => void ratios.set(src, ratio),
}
