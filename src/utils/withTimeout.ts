/** Timeout of `withFallback`. Short, because the user is waiting to learn whether a submission has arrived. */
const FALLBACK_TIMEOUT_MS = 4000

/** Returns the reply, or `fallback` if the request fails or takes too long. */
export const withFallback = <T, L>(fallback: L, request: Promise<T>): Promise<T | L> =>
  withTimeout(request, FALLBACK_TIMEOUT_MS, fallback).catch(() => fallback)

/** Returns the result of `task`, or `fallback` after `ms`. The task isn't cancelled. */
export async function withTimeout<T, L>(task: Promise<T>, ms: number, fallback: L): Promise<T | L> {
  let timer: ReturnType<typeof setTimeout> | undefined
  const timeout = new Promise<L>((resolve) => (timer = setTimeout(resolve, ms, fallback)))
  try {
    return await Promise.race([task, timeout])
  } finally {
    clearTimeout(timer)
  }
}
