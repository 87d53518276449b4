const ratios = new Map<string, number>()

/** Aspect ratios (width / height) of covers that have loaded, so that they keep their size when shown again. */
export const coverRatios = {
  of: (src: string): number | undefined => ratios.get(src),
  note: (src: string, ratio: number): void => void ratios.set(src, ratio),
}
