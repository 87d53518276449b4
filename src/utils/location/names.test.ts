/*
 * Checks that official province and city names lose their administrative suffix, and that a
 * missing province gives an empty text.
 */
import { expect, test } from 'vitest'
import { normalizeCityName, normalizeProvinceName } from './names'

test.each([
  ['广东省', '广东'],
  ['北京市', '北京'],
  ['内蒙古自治区', '内蒙古'],
  ['广西壮族自治区', '广西'],
  ['新疆维吾尔自治区', '新疆'],
  ['香港特别行政区', '香港'],
  [undefined, ''],
])('%s is shortened to "%s"', (official, short) => expect(normalizeProvinceName(official)).toBe(short))

test('a city loses its suffix', () => expect(normalizeCityName('深圳市')).toBe('深圳'))
