/** What is missing or wrong in a form: the name of the field that shows it, and words for the user. */
export interface Fault {
  field: string
  text: string
}

export type Rule = [field: string, isBroken: unknown, text: string]

/** The first rule that is broken; undefined when all is well. */
export function firstFault(rules: Rule[]): Fault | undefined {
  const broken = rules.find(([, isBroken]) => isBroken)
  return broken && { field: broken[0], text: broken[2] }
}
