import type { Entry } from './formHarness'

/**
 * Test oracle: generates the user's texts, and knows which must exist in the end. Each character is used only once, so
 * it identifies its text in every version.
 */
export class TextOracle {
  /** All characters that each text has ever had. */
  private readonly texts: string[] = []
  /** The current version of each text. */
  private readonly latest: string[] = []
  /** The title that each text has replaced in its form, by the text's first character. */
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

  /** Starts another text in the same form. */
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

  /** Whether this is the latest version of a text. Also true if that is uncertain. */
  isLatest(title: string): boolean {
    return (
      !title ||
      this.mayBeDuplicated.has(title[0]!) ||
      this.mayHaveOlderVersions.has(title[0]!) ||
      this.latest[this.indexOfText(title)] === title
    )
  }

  /** From now on these characters may be missing. */
  allowLoss(title: string): void {
    for (const character of title) this.mayBeLost.add(character)
  }

  /** After a conflict, both versions may exist. */
  allowDuplicate(title: string): void {
    this.mayBeDuplicated.add(title[0]!)
  }

  /**
   * If the user doesn't know whether a text was published, each of its versions may exist once. The same applies to the
   * texts that it has replaced in its form.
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
