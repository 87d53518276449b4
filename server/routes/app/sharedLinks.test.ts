/*
 * Checks where shared links lead, by reading the location header of each redirect against a
 * started server with two added contents.
 */
import { expect, test } from 'vitest'
import { addContent } from '../../db/seed/insert'
import { KIND } from '../../services/content/kinds'
import { startServer } from '../../testing'

test("a shared link redirects to the page of the content's kind, whatever kind its path names", async () => {
  const { app, context, user } = await startServer()
  const user_id = user().id
  const question = addContent(context, { kind: KIND.question, user_id })
  const tour = addContent(context, { kind: KIND.groupTour, user_id })

  const leadsTo = async (link: string) => (await app.inject(link)).headers.location
  // The path says txt but the content is a question, so the stored kind decides the page.
  expect(await leadsTo(`/info/txt/?id=${question}`)).toBe(`/#/pages/info/wenda?id=${question}`)
  expect(await leadsTo(`/group/info/?id=${tour}`)).toBe(`/#/pages/durad/pro_groupinfo?id=${tour}`)
  expect(await leadsTo('/video/info?id=999')).toBe('/#/pages/info/info?id=999')
  expect(await leadsTo('/user/info?id=15')).toBe('/#/pages/user/user?userId=15')
  // A value that is no id counts as missing, so it never reaches the redirect target.
  expect(await leadsTo('/info/txt/?id=//elsewhere.example')).toBe('/')
})
