/** A validation error of a form: the name of its field, and the text for the user. */
export interface FieldError {
  field: string
  text: string
  /** Duration of the toast, for texts that take longer to read. */
  ms?: number
}

export type Rule = [field: string, isBroken: unknown, text: string, ms?: number]

/** Validates a form: returns the error of the first broken rule. */
export function firstError(rules: Rule[]): FieldError | undefined {
  const broken = rules.find(([, isBroken]) => isBroken)
  if (!broken) return

  const [field, , text, ms] = broken
  return { field, text, ms }
}
