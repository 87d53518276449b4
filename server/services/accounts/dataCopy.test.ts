/*
 * Fills the tables for two users with texts that carry their table, column and owner's id, then
 * checks that each user's page holds exactly the stored texts of that user, less those in
 * `NOT_COPIED`. A new column with such texts therefore fails the test until it is copied or
 * listed.
 */
import { readFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { expect, test } from 'vitest'
import { startServer, type TestUser } from '../../testing'
import { addRowToEachTable, fillProfile, tablesOf } from '../../testingRows'
import { copyUserData } from './dataCopy'

/** Secrets, technical data, data of closed accounts, and what others have written. */
const NOT_COPIED =
  `answered chats.pair closed_numbers closed_sellers codes content.client_id content.power_ids content.told
  content.zone content_days dics edits.row events files frames messages.client_id notices.img notices.link notices.quote
  orders.client_id tokens user_days users.password`.split(/\s+/)

test('a copy has every text of its user, from any table, and none of another user', async () => {
  const { context, user } = await startServer()
  const { db } = context
  const people = [user(), user()]
  for (const { id } of people) {
    addRowToEachTable(db, id)
    fillProfile(db, id)
  }
  const textsIn = (page: string) => [...new Set(page.match(/\w+\.\w+ of \d/g))].sort()
  const copied = ({ id }: TestUser) => {
    const folder = join(dirname(context.filesDir), `copy-${id}`)
    copyUserData(context, id, folder)
    return textsIn(readFileSync(join(folder, 'index.html'), 'utf8'))
  }
  const stored = textsIn(JSON.stringify(tablesOf(db).map((table) => db.all(`SELECT * FROM ${table}`))))
  // The added space or dot ends the name, so "users.password" excludes one column and "codes" a
  // whole table, but not a table whose name merely begins with "codes".
  const isCopied = (text: string) =>
    !NOT_COPIED.some((name) => [' ', '.'].some((end) => text.startsWith(name + end)))
  for (const person of people)
    expect(copied(person)).toEqual(stored.filter((text) => text.endsWith(` ${person.id}`) && isCopied(text)))
})
