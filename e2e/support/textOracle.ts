import type { Entry } from './formHarness'

/**
 * Writes, and knows what should be there in the end: each sign that he writes is another one. A text that goes on is one,
 * however often it was saved.
 */
export class TextOracle {
  /** All signs that each text has ever had, the first one first. */
  private readonly texts: string[] = []
  /** How each stands now. */
  private readonly latest: string[] = []
  /** What stood in the form before each text, by its first sign. */
  private readonly replaced = new Map<string, string>()
  private readonly mayBeLost = new Set<string>()
  private readonly mayBeDuplicated = new Set<string>()
  private readonly mayHaveOlderVersions = new Set<string>()

  append(title: string): string {
    const character = String.fromCodePoint('一'.codePointAt(0)! + this.texts.join('').length)
    const index = title ? this.indexOfText(title) : this.texts.length
    this.texts[index] = (this.texts[index] ?? '') + character
    return (this.latest[index] = title + character)
  }

  /** Begins another text in the same form. */
  replace(title: string): string {
    const character = this.append('')
    this.replaced.set(character, title)
    return character
  }

  isReplacedBy(title: string, by: string): boolean {
    return this.replaced.get(by[0]!) === title
  }

  deleteLast(title: string): string {
    this.allowLoss(title.at(-1)!)
    return (this.latest[this.indexOfText(title)] = title.slice(0, -1))
  }

  /** Whether he has left them so. */
  isLatest(title: string): boolean {
    return (
      !title ||
      this.mayBeDuplicated.has(title[0]!) ||
      this.mayHaveOlderVersions.has(title[0]!) ||
      this.latest[this.indexOfText(title)] === title
    )
  }

  /** Nobody misses these any more. */
  allowLoss(title: string): void {
    for (const character of title) this.mayBeLost.add(character)
  }

  /** He has chosen to keep both. */
  allowDuplicate(title: string): void {
    this.mayBeDuplicated.add(title[0]!)
  }

  /**
   * For all that he knows: other words are another entry then, and the same ones are not. What the form had sent before may
   * stay behind as it was.
   */
  allowOlderVersions(title: string): void {
    for (let version: string | undefined = title; version; version = this.replaced.get(version[0]!))
      this.mayHaveOlderVersions.add(version[0]!)
  }

  isSameText(title: string, otherTitle: string): boolean {
    return this.indexOfText(title) === this.indexOfText(otherTitle)
  }

  findFaults(entries: Entry[]): string[] {
    const titles = entries.map(({ title }) => title)
    const countOf = (character: string): number => titles.filter((title) => title.includes(character)).length
    const isLost = (character: string): boolean => !countOf(character) && !this.mayBeLost.has(character)
    const isMixed = (title: string): boolean =>
      [...title].some((character) => !this.isSameText(character, title))
    const isDoubled = (text: string): boolean => {
      const versions = titles.filter((title) => this.isSameText(title, text))
      const hasDeletions = [...text].some((character) => this.mayBeLost.has(character))
      const maxVersions = this.mayHaveOlderVersions.has(text[0]!)
        ? new Set(versions).size + Number(hasDeletions)
        : 1
      return versions.length > maxVersions && !this.mayBeDuplicated.has(text[0]!)
    }
    return [
      ...[...this.texts.join('')].filter(isLost).map((character) => `"${character}" is lost`),
      ...titles.filter(isMixed).map((title) => `"${title}" is mixed from two texts`),
      ...this.texts.filter(isDoubled).map((text) => `two entries have characters of "${text}"`),
    ]
  }

  private indexOfText(title: string): number {
    return title ? this.texts.findIndex((text) => text.includes(title[0]!)) : -1
  }
}
