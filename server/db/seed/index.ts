import type { Context } from '../../context'
import { addChoices } from './choices'
import { addHomeContent } from './content'
import { addChats } from './content/messages'
import { addOwnThings } from './content/own'
import { addServices } from './content/services'
import { addFilms, addVoice } from './films'
import { addFile } from './insert'
import { addPeople, PEOPLE } from './people'
import { allPictures, render } from './pictures'

/** Fills an empty database with the demo data, wholly or not at all. */
export async function seedWhenEmpty(context: Context): Promise<void> {
  const { db } = context
  if (db.value('SELECT 1 FROM users')) return

  await db.wholeOrNothing(async () => {
    addDemoData(context)
    await Promise.all(
      allPictures().map(async (picture) => {
        const { name, width, height } = picture
        addFile(context, PEOPLE.main, name, await render(picture), { width, height })
      }),
    )
  })
}

/** Everything but the pictures, which it names by the keys that they will have. */
export function addDemoData(context: Context): void {
  context.db.insert('config', {
    key: 'app',
    value: {
      icpNumber: '沪ICP备00000000号-1',
      psbNumber: '沪公网安备00000000000000号',
      companyName: '柏舟集演示站',
    },
  })
  context.db.insert('config', {
    key: 'place',
    value: { province: '上海市', city: '上海市', latitude: 31.23, longitude: 121.47 },
  })
  addChoices(context)
  addPeople(context)
  const films = addFilms(context)
  addHomeContent(context, films)
  addServices(context)
  addChats(context, films[0].key, addVoice(context))
  addOwnThings(context)
}
