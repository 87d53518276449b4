/** A short name for a long text: the same one every time, and hardly ever that of another text. */
export function textHash(text: string): string {
  let hash = 5381
  for (let at = 0; at < text.length; at++) hash = (hash * 33 + text.charCodeAt(at)) >>> 0
  return hash.toString(36)
}
