/*
 * Checks that names with or without the folder prefix end up inside the document folder: unsafe
 * characters become underscores, while empty and dots-only steps vanish.
 */
import { expect, test } from 'vitest'
import { documentPath } from './documents'

test.each([
  { name: '_doc/crop_1767225600000.jpg', path: '_doc/crop_1767225600000.jpg' },
  { name: 'bz_img_cache/3772q3_3.jpg', path: '_doc/bz_img_cache/3772q3_3.jpg' },
  { name: '_doc/upload/1_报告 (终稿)#2.pdf', path: '_doc/upload/1_报告__终稿__2.pdf' },
  { name: '../../open/auth/login', path: '_doc/open/auth/login' },
  { name: '_doc/./..\\x//%2e%2e/a', path: '_doc/.._x/_2e_2e/a' },
])('"$name" is stored as $path', ({ name, path }) => {
  expect(documentPath(name)).toBe(path)
})
