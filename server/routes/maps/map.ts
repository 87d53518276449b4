/*
 * Serves map tiles and answers place queries. A tile request is checked by tileOf, then tried at
 * the tile service, and drawn from the server's own data if that gives no picture. A place query
 * must have an allowed path before queryMap handles it.
 */
import type { FastifyRequest } from 'fastify'
import type { Routes } from '../../context'
import { json, text } from '../../http/input'
import { perMinute } from '../../http/rateLimits'
import { fail, RawReply } from '../../http/reply'
import { queryMap, isMapQuery } from '../../services/maps/mapService'
import { drawTile, fetchTile, type Tile } from '../../services/maps/tiles'

const MAX_ZOOM = 19

/** Proxy for map tiles and place search: phones need no other host, and the key of the map service stays secret. */
export const mapRoutes: Routes = (app, context) => {
  app.get('/open/map/tiles/:z/:x/:y', perMinute(1200), async (request, reply) => {
    const tile = tileOf(request)
    const picture = await fetchTile(tile)
    if (picture)
      return reply
        .headers({ 'content-type': picture.type, 'cache-control': TILE_CACHE_CONTROL })
        .send(picture.data)
    // A drawn tile is kept for ten minutes rather than a week, so a picture from the service can
    // soon take its place.
    return reply
      .headers({ 'content-type': 'image/svg+xml; charset=utf-8', 'cache-control': 'max-age=600' })
      .send(drawTile(context, tile))
  })

  app.get('/open/durad/zhan/tx-proxy', perMinute(120), async (request) => {
    const path = text(request, 'apiPath')
    const parameters = json(request, 'paramsJson') ?? {}
    if (!isMapQuery(path) || typeof parameters !== 'object') fail(400, '参数错误')
    // Sent without the usual envelope, so the app sees the format of the map service.
    return new RawReply(await queryMap(context, path, parameters as Record<string, unknown>))
  })
}

const TILE_CACHE_CONTROL = 'public, max-age=604800'

function tileOf(request: FastifyRequest): Tile {
  const params = request.params as Record<keyof Tile, string>
  // Six digits are enough: at zoom 19 the highest number is 524287. Anything else becomes NaN,
  // which fails the comparisons below.
  const [z, x, y] = [params.z, params.x, params.y].map((part) =>
    /^\d{1,6}$/.test(part) ? Number(part) : NaN,
  )
  const isOnMap = z <= MAX_ZOOM && x < 2 ** z && y < 2 ** z
  return isOnMap ? { z, x, y } : fail(404, '没有这块地图')
}
