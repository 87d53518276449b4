/*
 * Answers the lookups behind form fields by passing a checked id from the query to the choice and
 * place services. The type is optional for lists and trees, while children and cities are looked
 * up by a parent's id.
 */
import type { Routes } from '../../context'
import { id, optionalId } from '../../http/input'
import { viewerId } from '../../http/login'
import { offeredTypes } from '../../services/activities/types'
import { CHOICE, choicesBelow, choicesOf, choiceTree } from '../../services/choices'
import { citiesOf, provinces } from '../../services/places'

/** Options of form fields: "/open/dics", and provinces and cities in "/open/china-region". */
export const choiceRoutes: Routes = (app, context) => {
  app.get('/open/dics/list', (request) => choicesOf(context, optionalId(request, 'type')))
  app.get('/open/dics/tree', (request) => {
    const type = optionalId(request, 'type')
    // Activity types depend on who is asking, so they bypass the general tree and take the
    // viewer's id.
    return type === CHOICE.activity ? offeredTypes(context, viewerId(request)) : choiceTree(context, type)
  })
  app.get('/open/dics/children', (request) => choicesBelow(context, id(request, 'parentId')))
  app.get('/open/china-region/provinces', () => provinces(context))
  app.get('/open/china-region/cities', (request) => citiesOf(context, id(request, 'provinceId')))
}
