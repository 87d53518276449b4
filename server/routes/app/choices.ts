import type { Routes } from '../../context'
import { id, optionalId } from '../../http/input'
import { choicesBelow, choicesOf, choiceTree } from '../../services/choices'
import { citiesOf, provinces } from '../../services/places'

/** Options of form fields: "/open/dics", and provinces and cities in "/open/china-region". */
export const choiceRoutes: Routes = (app, context) => {
  app.get('/open/dics/list', (request) => choicesOf(context, optionalId(request, 'type')))
  app.get('/open/dics/tree', (request) => choiceTree(context, optionalId(request, 'type')))
  app.get('/open/dics/children', (request) => choicesBelow(context, id(request, 'parentId')))
  app.get('/open/china-region/provinces', () => provinces(context))
  app.get('/open/china-region/cities', (request) => citiesOf(context, id(request, 'provinceId')))
}
