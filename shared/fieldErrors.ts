/** What is missing or wrong in a form: the name of the field that shows it, and words for the user. */
export interface FieldError {
  field: string
  text: string
  /** How long the words stay, where they take longer to read than others. */
  ms?: number
}

export type Rule = [field: string, isBroken: unknown, text: string, ms?: number]

/** The first rule that is broken; undefined when all is well. */
export function firstError(rules: Rule[]): FieldError | undefined {
  const broken = rules.find(([, isBroken]) => isBroken)
  if (!broken) return

  const [field, , text, ms] = broken
  return { field, text, ms }
}
