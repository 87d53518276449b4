/** So long somebody waits to hear what has become of what he has sent. */
const ASK_MS = 4000

/** The server's answer, or `unknown` when none comes in time. */
export const withFallback = <T, L>(unknown: L, asking: Promise<T>): Promise<T | L> =>
  withTimeout(asking, ASK_MS, unknown).catch(() => unknown)

/** The result of `task`, or `late` when it takes longer than `ms`; the task itself runs on. */
export async function withTimeout<T, L>(task: Promise<T>, ms: number, late: L): Promise<T | L> {
  let timer: ReturnType<typeof setTimeout> | undefined
  const tooLate = new Promise<L>((resolve) => (timer = setTimeout(resolve, ms, late)))
  try {
    return await Promise.race([task, tooLate])
  } finally {
    clearTimeout(timer)
  }
}
