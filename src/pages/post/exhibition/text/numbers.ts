const DIGITS: Record<string, number> = {
  零: 0,
  〇: 0,
  一: 1,
  二: 2,
  两: 2,
  三: 3,
  四: 4,
  五: 5,
  六: 6,
  七: 7,
  八: 8,
  九: 9,
}
const TENS: Record<string, number> = { 十: 10, 百: 100 }
const UNITS: Record<string, number> = { 亿: 100_000_000, 万: 10_000, 萬: 10_000 }

const MAX_EDITION = 200

/** Parses an amount: "1.5万" is 15000. Undefined without a number above 0. */
export function readAmount(text: string): number | undefined {
  const [, digits, unit = ''] = /(\d+(?:\.\d+)?)([亿万萬])?/.exec(text.replace(/[\s,_]/g, '')) ?? []
  return Math.round(Number(digits) * (UNITS[unit] ?? 1)) || undefined
}

/** Parses the number of an exhibition's edition, such as "二十三" or "23". */
export function readEdition(text: string): number | undefined {
  const plain = text.replace(/\s/g, '')
  const edition = /^\d+$/.test(plain) ? Number(plain) : readChinese(plain)
  return edition && edition <= MAX_EDITION ? edition : undefined
}

/** Replaces the Chinese numerals of dates: "二〇二七年九月二十三日". Those of the lunar calendar stay. */
export const withDateDigits = (text: string): string =>
  text
    .replace(/二[一二三四五六七八九〇零○O0]{3}(?=年)/g, (year) =>
      Array.from(year, (digit) => DIGITS[digit] ?? 0).join(''),
    )
    .replace(/(?<!农历.{0,6})[一二三四五六七八九十]{1,3}(?=[月日号])/g, (day) => String(readChinese(day)))

function readChinese(text: string): number {
  let total = 0
  let pending = 0
  for (const character of text) {
    if (character in TENS) {
      total += TENS[character] * (pending || 1)
      pending = 0
    } else if (character in DIGITS) pending = DIGITS[character]
    else return 0
  }
  return total + pending
}
