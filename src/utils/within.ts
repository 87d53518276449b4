/** The result of `task`, or `late` when it takes longer than `ms`; the task itself runs on. */
export async function within<T, L>(task: Promise<T>, ms: number, late: L): Promise<T | L> {
  let timer: ReturnType<typeof setTimeout> | undefined
  const tooLate = new Promise<L>((resolve) => (timer = setTimeout(resolve, ms, late)))
  try {
    return await Promise.race([task, tooLate])
  } finally {
    clearTimeout(timer)
  }
}
