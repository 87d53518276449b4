/*
 * Checks where the caret of a rich text editor goes, using a status line that spells out the
 * content, with pictures shown as words.
 */
import { expect, test } from '@playwright/test'
import { fixtureURL } from './fixtureUrl.ts'

test.use({ baseURL: fixtureURL })

test('Backspace deletes the tapped picture, and tools insert their text at the caret @iphone', async ({
  page,
}) => {
  await page.goto('/#/pages/editor')
  const text = page.getByRole('status')
  const insert = page.getByRole('button', { name: 'insert' })
  const picture = page.getByRole('textbox').locator('img[src]')
  await insert.tap()
  await expect(text).toHaveText('ab one two three *')

  // Left of the middle, where the browser itself would put the caret in front of the picture.
  const leftEnd = { position: { x: 20, y: 20 } }
  await picture.nth(1).tap(leftEnd)
  await expect(picture.nth(1)).toHaveClass('chosen')
  // The second picture is the word `two`, so that word alone disappears.
  await page.keyboard.press('Backspace')
  await expect(text).toHaveText('ab one three *')

  await picture.nth(0).tap(leftEnd)
  // The letter lands behind `one`, although the tap was on the left part of that picture.
  await page.keyboard.type('c')
  await expect(text).toHaveText('ab one c three *')

  // From the start of the text, the second `*` must go in front of `ab` and not to the end like
  // the first.
  await page.keyboard.press('Control+Home')
  await insert.tap()
  await expect(text).toHaveText('*ab one c three *')
})
