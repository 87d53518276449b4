/** Who runs this service. An operator names itself in the documents that its server hands out. */
export const OPERATOR = {
  name: '柏舟集演示站',
  filings: '沪ICP备00000000号-1　沪公网安备00000000000000号',
  email: 'privacy@baizhouji.example',
}

/** When the built-in texts were last changed, and since when they hold. */
export const DATES = '更新日期：2026年12月1日\n生效日期：2026年12月8日'
