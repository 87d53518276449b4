/*
 * Registers the routes that list exhibitions and those that offer the regions, cities and
 * industries to filter them by. A handler reads and converts the parameters, then passes them with
 * the context to a service, whose result becomes the reply; no query is built here. The lists take
 * the user from viewerId, while requireUser guards the one route that can add a city.
 */
import type { Routes } from '../../context'
import { flag, id, number, optionalId, text, integer } from '../../http/input'
import { perMinute } from '../../http/rateLimits'
import { requireUser, viewerId } from '../../http/login'
import { pagesFrom1 } from '../../http/paging'
import { CHOICE, choiceTree } from '../../services/choices'
import { MAX_SEED } from '../../services/content/homeFeed'
import {
  exhibitionsNear,
  filteredExhibitions,
  ongoing,
  ranking,
  recommendExhibitions,
  upcoming,
} from '../../services/exhibitions/lists'
import { cityInAddress, citiesWithExhibitions, findOrAddCity } from '../../services/exhibitions/cities'

/** "/open/durad/zhan": lists of exhibitions, and the options of their filters. */
export const exhibitionListRoutes: Routes = (app, context) => {
  // `type=week` is ignored, so that the top ten of the week and the full ranking begin with the same exhibitions.
  app.get('/open/durad/zhan/rank', (request) => {
    // The app may choose a page size from 1 to 50, and gets 10 if it names none.
    const size = integer(request, 'limit', 10, 1, 50)
    return ranking(context, viewerId(request), pagesFrom1(request, size))
  })

  app.get('/open/durad/zhan/recommend', (request) => {
    // The seed is the app's to choose, up to MAX_SEED; requests without one share seed 0.
    const seed = integer(request, 'seed', 0, 0, MAX_SEED)
    return recommendExhibitions(context, viewerId(request), seed, pagesFrom1(request, 10))
  })

  app.get('/open/durad/zhan/ongoing', (request) =>
    ongoing(context, viewerId(request), pagesFrom1(request, 30)),
  )

  app.get('/open/durad/zhan/upcoming', (request) => upcoming(context, viewerId(request)))

  app.get('/open/durad/zhan/city', (request) => {
    const place = {
      province: text(request, 'province'),
      city: text(request, 'city'),
      latitude: number(request, 'latitude'),
      longitude: number(request, 'longitude'),
    }
    return exhibitionsNear(context, viewerId(request), place, pagesFrom1(request))
  })

  // `regionType` is ignored, since `regionId` is unique among all types.
  app.get('/open/durad/zhan/list', (request) => {
    const filter = {
      region: optionalId(request, 'regionId'),
      startDate: text(request, 'startDate'),
      endDate: text(request, 'endDate'),
      industry: optionalId(request, 'typecode1'),
      subcategory: optionalId(request, 'typecode2'),
    }
    return filteredExhibitions(context, viewerId(request), filter, pagesFrom1(request))
  })

  app.get('/open/durad/region/tree', () => choiceTree(context, CHOICE.region, { depth: 2 }))

  app.get('/open/durad/region/cities', (request) =>
    citiesWithExhibitions(context, id(request, 'countryId'), flag(request, 'includeEmpty')),
  )

  app.get('/open/durad/region/city/match', (request) => {
    const [country, address] = [id(request, 'countryId'), text(request, 'addr')]
    const city = cityInAddress(context, viewerId(request), country, address)
    // No match is not an error: the reply then has cityId 0 and an empty name, which the app has
    // to check for.
    return { cityId: city?.id ?? 0, name: city?.name ?? '' }
  })

  // Limited to ten calls a minute, since a name that isn't found gets added.
  app.post('/open/durad/region/city/resolve', perMinute(10), (request) => {
    const me = requireUser(request)
    const city = findOrAddCity(context, me, id(request, 'countryId'), text(request, 'name', 20))
    // Unlike cityInAddress, findOrAddCity ends with a city in either case, so no fallback is
    // needed.
    return { cityId: city.id, name: city.name }
  })

  app.get('/open/durad/industry/tree', () => choiceTree(context, CHOICE.category))
}
