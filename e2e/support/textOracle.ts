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
  private readonly givenUp = new Set<string>()
  private readonly mayBeTwice = new Set<string>()
  private readonly mayBeOut = new Set<string>()

  goOn(words: string): string {
    const sign = String.fromCodePoint('一'.codePointAt(0)! + this.texts.join('').length)
    const text = words ? this.textOf(words) : this.texts.length
    this.texts[text] = (this.texts[text] ?? '') + sign
    return (this.latest[text] = words + sign)
  }

  /** Begins another text in the same form. */
  replace(words: string): string {
    const sign = this.goOn('')
    this.replaced.set(sign, words)
    return sign
  }

  hasReplaced(words: string, by: string): boolean {
    return this.replaced.get(by[0]!) === words
  }

  takeBack(words: string): string {
    this.giveUp(words.at(-1)!)
    return (this.latest[this.textOf(words)] = words.slice(0, -1))
  }

  /** Whether he has left them so. */
  hasLeft(words: string): boolean {
    return (
      !words ||
      this.mayBeTwice.has(words[0]!) ||
      this.mayBeOut.has(words[0]!) ||
      this.latest[this.textOf(words)] === words
    )
  }

  /** Nobody misses these any more. */
  giveUp(words: string): void {
    for (const sign of words) this.givenUp.add(sign)
  }

  /** He has chosen to keep both. */
  allowTwice(words: string): void {
    this.mayBeTwice.add(words[0]!)
  }

  /**
   * For all that he knows: other words are another entry then, and the same ones are not. What the form had sent before may
   * stay behind as it was.
   */
  allowOut(words: string): void {
    for (let text: string | undefined = words; text; text = this.replaced.get(text[0]!))
      this.mayBeOut.add(text[0]!)
  }

  isOneText(words: string, others: string): boolean {
    return this.textOf(words) === this.textOf(others)
  }

  faultsIn(entries: Entry[]): string[] {
    const there = entries.map(({ words }) => words)
    const timesOf = (sign: string): number => there.filter((words) => words.includes(sign)).length
    const isLost = (sign: string): boolean => !timesOf(sign) && !this.givenUp.has(sign)
    const isMixed = (words: string): boolean => [...words].some((sign) => !this.isOneText(sign, words))
    const isDoubled = (text: string): boolean => {
      const its = there.filter((words) => this.isOneText(words, text))
      const hasGoneBack = [...text].some((sign) => this.givenUp.has(sign))
      const most = this.mayBeOut.has(text[0]!) ? new Set(its).size + Number(hasGoneBack) : 1
      return its.length > most && !this.mayBeTwice.has(text[0]!)
    }
    return [
      ...[...this.texts.join('')].filter(isLost).map((sign) => `"${sign}" is lost`),
      ...there.filter(isMixed).map((words) => `"${words}" is made of two texts`),
      ...this.texts.filter(isDoubled).map((text) => `two entries have words of "${text}"`),
    ]
  }

  private textOf(words: string): number {
    return words ? this.texts.findIndex((text) => text.includes(words[0]!)) : -1
  }
}
