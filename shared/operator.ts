/** The company or person that runs the service, as named in its terms of use. */
export interface Operator {
  name: string
  email: string
  /** `icp` and `psb`: numbers of the website's ICP filing and of its public security filing. */
  icp: string
  psb: string
}

/** Placeholder data: the email address doesn't exist. */
const DEMO_OPERATOR: Operator = {
  name: '柏舟集演示站',
  email: 'privacy@baizhouji.example',
  icp: '沪ICP备00000000号-1',
  psb: '沪公网安备00000000000000号',
}

/** Reads the operator from the settings. Without a name, the site is a demo. */
export function readOperator(settings: Record<string, string | undefined>): Operator {
  const { OPERATOR_NAME: name, OPERATOR_EMAIL, OPERATOR_ICP, OPERATOR_PSB } = settings
  if (!name) return DEMO_OPERATOR
  return { name, email: OPERATOR_EMAIL ?? '', icp: OPERATOR_ICP ?? '', psb: OPERATOR_PSB ?? '' }
}
