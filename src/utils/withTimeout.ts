/** So long somebody waits to hear what has become of what he has sent. */
const DEFAULT_TIMEOUT_MS = 4000

/** The server's answer, or `unknown` when none comes in time. */
export const withFallback = <T, L>(fallback: L, request: Promise<T>): Promise<T | L> =>
  withTimeout(request, DEFAULT_TIMEOUT_MS, fallback).catch(() => fallback)

/** The result of `task`, or `late` when it takes longer than `ms`; the task itself runs on. */
export async function withTimeout<T, L>(task: Promise<T>, ms: number, fallback: L): Promise<T | L> {
  let timer: ReturnType<typeof setTimeout> | undefined
  const timeout = new Promise<L>((resolve) => (timer = setTimeout(resolve, ms, fallback)))
  try {
    return await Promise.race([task, timeout])
  } finally {
    clearTimeout(timer)
  }
}
