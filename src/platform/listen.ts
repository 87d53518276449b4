/** Calls `listener` at each of these events, until the returned function is called. */
export function listen(
  target: EventTarget | null | undefined,
  names: string[],
  listener: (event: Event) => void,
): () => void {
  names.forEach((name) => target?.addEventListener(name, listener))
  return () => names.forEach((name) => target?.removeEventListener(name, listener))
}
