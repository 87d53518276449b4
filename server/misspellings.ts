/** Finds variables whose names almost equal a setting that isn't set, such as "DEMODATA", with what was probably meant. */
export function findMisspellings(
  env: Record<string, string | undefined>,
  settingNames: Iterable<string>,
): { name: string; meant: string }[] {
  const missing = [...settingNames].filter((name) => env[name] === undefined)
  return Object.keys(env).flatMap((name) =>
    missing.filter((meant) => isSimilar(lettersOf(name), lettersOf(meant))).map((meant) => ({ name, meant })),
  )
}

const lettersOf = (name: string): string => name.toUpperCase().replace(/[^A-Z]/g, '')

/** Letters that may differ per letter of a name: one in a short name, since "HOME" isn't a misspelled "HOST". */
const ERROR_RATE = 1 / 4

/** Whether two words differ only in one place: by a wrong, missing, additional or swapped letter. */
function isSimilar(word: string, other: string): boolean {
  const [length, shorter] = [Math.max(word.length, other.length), Math.min(word.length, other.length)]
  let start = 0
  while (start < shorter && word[start] === other[start]) start++
  let end = 0
  while (end < shorter - start && word.at(-1 - end) === other.at(-1 - end)) end++
  return length - start - end <= Math.min(2, Math.floor(length * ERROR_RATE))
}
