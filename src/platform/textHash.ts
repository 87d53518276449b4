/** A short, stable hash of a text (djb2). Two texts rarely have the same one. */
export function textHash(text: string): string {
  let hash = 5381
  for (let at = 0; at < text.length; at++) hash = (hash * 33 + text.charCodeAt(at)) >>> 0
  return hash.toString(36)
}
