/** Who runs the service, as the terms and the filing lines name him. */
export interface Operator {
  name: string
  email: string
  /** The numbers under which the website is recorded, and filed with the police. */
  icp: string
  psb: string
}

/** Nobody can write to him. */
const DEMO_OPERATOR: Operator = {
  name: '柏舟集演示站',
  email: 'privacy@baizhouji.example',
  icp: '沪ICP备00000000号-1',
  psb: '沪公网安备00000000000000号',
}

/** Whom the settings name; without a name it is a demo. */
export function readOperator(settings: Record<string, string | undefined>): Operator {
  const { OPERATOR_NAME: name, OPERATOR_EMAIL, OPERATOR_ICP, OPERATOR_PSB } = settings
  if (!name) return DEMO_OPERATOR
  return { name, email: OPERATOR_EMAIL ?? '', icp: OPERATOR_ICP ?? '', psb: OPERATOR_PSB ?? '' }
}
