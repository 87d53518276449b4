/** The marks within a JPEG, each behind 0xff. All but a few are followed by the length of what they bring. */
const BEGIN = 0xd8
const END = 0xd9
const PASS = 0xda
/** Within the pixels: an escaped 0xff, and points from which a damaged picture goes on. */
const isWithinPixels = (mark: number): boolean => mark <= 1 || (mark >= 0xd0 && mark <= BEGIN)

/**
 * How often a reader has to go over all pixels of a JPEG; 0 for other pictures. What a phone puts before or behind its
 * photo, such as a smaller one or a film, doesn't count.
 */
export function passesOf(bytes: Buffer): number {
  let passes = 0
  if (bytes[0] !== 0xff || bytes[1] !== BEGIN) return passes
  for (let at = bytes.indexOf(0xff, 2); at >= 0 && at + 4 <= bytes.length; at = bytes.indexOf(0xff, at)) {
    const mark = bytes[++at]
    if (mark === END) break
    if (mark === 0xff || isWithinPixels(mark)) continue
    if (mark === PASS) passes += 1
    at += 1 + bytes.readUInt16BE(at + 1)
  }
  return passes
}
