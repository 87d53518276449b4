import type { Context } from '../../context'
import { addChoices } from './choices'
import { addHomeContent } from './content'
import { addChats } from './content/messages'
import { addOwnThings } from './content/own'
import { addServices } from './content/services'
import { addFilms, addVoice } from './films'
import { addPeople, PEOPLE } from './people'
import { allPictures } from './pictures'

/** Fills an empty database with the demo data, wholly or not at all. */
export function seedWhenEmpty(context: Context): void {
  const { db } = context
  if (!db.value('SELECT 1 FROM users')) db.transaction(() => addDemoData(context))
}

/** Everything, with the pictures by name alone: `drawPicture` draws them later. */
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
  addPictures(context)
}

function addPictures({ db, now }: Context): void {
  for (const { key, name, width, height } of allPictures())
    db.insert('files', {
      key,
      user_id: PEOPLE.main,
      kind: 'image',
      name,
      mime: 'image/jpeg',
      width,
      height,
      created_at: now(),
    })
}
