/*
 * Checks the texts for products that aren't public: the notice above the page and the line above a
 * preview. The cases cover both kinds of products, because their wording differs for the same
 * status.
 */
import { expect, test } from 'vitest'
import { PRODUCT_KINDS } from './kinds'
import { previewText, statusNotice } from './status'

const { visa, group } = PRODUCT_KINDS
/**
 * Builds a status outside any preview and without a rejection reason; `more` overrides these
 * defaults.
 */
const at = (statusid: number, more = {}) => ({
  statusid,
  remark: '',
  isPreview: false,
  isOfflinePreview: false,
  ...more,
})

test.each([
  { kind: visa, status: at(0), notice: '签证商品未发布，仅自己观看' },
  { kind: group, status: at(1), notice: '数据待审核，页面仅供预览' },
  { kind: group, status: at(1, { isPreview: true }), notice: '' },
  {
    kind: visa,
    status: at(3, { remark: '缺图' }),
    notice: '签证商品审核未通过，仅自己观看（驳回原因：缺图）',
  },
  {
    kind: visa,
    status: at(3, { remark: '缺图', isPreview: true }),
    notice: '签证商品审核未通过（驳回原因：缺图）',
  },
  { kind: group, status: at(3), notice: '审核未通过，请修改后重新提交审核' },
  { kind: group, status: at(3, { remark: '缺图', isPreview: true }), notice: '审核未通过：缺图' },
  { kind: visa, status: at(2), notice: '' },
])('status $status.statusid of a $kind.key says "$notice"', ({ kind, status, notice }) => {
  expect(statusNotice(kind, status)).toBe(notice)
})

test('a preview explains why the product is not public', () => {
  // The status alone announces an item taken off sale here. In the next case the
  // `isOfflinePreview` flag does so, although the product's status is a rejection.
  expect(previewText(group, at(5))).toBe('展团已下架，正在审核中，此页面为预览，仅自己可见')
  expect(previewText(visa, at(3, { isOfflinePreview: true }))).toBe(
    '签证商品已下架，此页面为预览，仅自己可见',
  )
  expect(previewText(visa, at(3))).toBe('此页面为预览，仅自己可见')
})
