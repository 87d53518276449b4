/*
 * Registers the routes for the caller's own record, profile, tags and settings. They pass the id
 * from requireUser to the account services, and tags are tidied here before setTags gets them.
 */
import type { Routes } from '../../context'
import { cut, fields, json } from '../../http/input'
import { requireUser } from '../../http/login'
import { fail } from '../../http/reply'
import { changeSettings, ownSettings } from '../../services/accounts/ownSettings'
import { ownProfile, setTags } from '../../services/accounts/profiles'
import { ownRecord } from '../../services/accounts/users'

const MOST_TAGS = 20
const TAG_CHARS = 20

/** The signed-in user's own record and profile. */
export const profileRoutes: Routes = (app, context) => {
  app.get('/open/mine/userinfo', (request) => ownRecord(context, requireUser(request)))
  app.get('/open/mine/profile', (request) => ownProfile(context, requireUser(request)))

  app.post('/open/mine/profile/update', (request) => {
    const me = requireUser(request)
    const tags = json(request, 'tags')
    if (!Array.isArray(tags)) return fail(400, '参数错误')
    const words = tags.filter((tag) => typeof tag === 'string').map((tag) => cut(tag.trim(), TAG_CHARS))
    // Duplicates are dropped after trimming and cutting, and the limit comes last, so blanks and
    // repeats use up no place: [' a', 'a', ''] becomes ['a'].
    setTags(context, me, [...new Set(words.filter(Boolean))].slice(0, MOST_TAGS))
  })

  app.get('/open/mine/settings', (request) => ownSettings(context, requireUser(request)))
  app.post('/open/mine/settings/update', (request) =>
    changeSettings(context, requireUser(request), fields(request)),
  )
}
