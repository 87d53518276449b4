import type { Context } from '../../context'
import { addChoices } from './choices'
import { addHomeContent } from './content'
import { addFilms } from './films'
import { addFile } from './insert'
import { addPeople, PEOPLE } from './people'
import { allPictures, render } from './pictures'

/** Fills an empty database with the demo data, wholly or not at all. */
export async function seedWhenEmpty(context: Context): Promise<void> {
  const { db } = context
  if (db.value('SELECT 1 FROM users')) return

  await db.wholeOrNothing(async () => {
    db.insert('config', {
      key: 'app',
      value: {
        icpNumber: '沪ICP备00000000号-1',
        psbNumber: '沪公网安备00000000000000号',
        companyName: '柏舟集演示站',
      },
    })
    addChoices(context)
    addPeople(context)
    addHomeContent(context, addFilms(context))
    await Promise.all(
      allPictures().map(async (picture) =>
        addFile(context, PEOPLE.main, picture.name, await render(picture)),
      ),
    )
  })
}
