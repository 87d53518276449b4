import { rmSync, statfsSync } from 'node:fs'
import { join } from 'node:path'
import multipart from '@fastify/multipart'
import websocket from '@fastify/websocket'
import fastify, { type FastifyError, type FastifyInstance } from 'fastify'
import { MINUTE_MS } from '#shared/durations'
import { startBackgroundJobs } from './backgroundJobs'
import type { Context } from './context'
import { Database } from './db/database'
import { restrictFolder } from './db/filePermissions'
import { addBodyParsers } from './http/bodyParsers'
import { RateLimiter } from './http/rateLimiter'
import { DEFAULT_BODY_LIMIT, enforceRateLimits } from './http/rateLimits'
import { compressReplies } from './http/compression'
import { resolveLogins } from './http/login'
import { rememberOrigins } from './http/media'
import { replayAnswers, storeAnswers } from './http/replay'
import { ApiError, RawReply } from './http/reply'
import { queueRequests } from './http/fairQueue'
import { routes } from './routes'
import { webSocketRoute } from './routes/chats/webSocket'
import { redirectSharedLinks } from './routes/app/sharedLinks'
import { storageRoutes } from './routes/files/storage'
import { serveUpdates } from './routes/app/updates'
import { serveWebsite, WEBSITE_ROUTE } from './routes/app/website'
import { WebSocketConnections } from './services/chats/webSockets'
import { ownSecret } from './services/secrets'
import { printingSender } from './sender'
import { settings } from './settings'

/** Timeout of connections without traffic. It also affects paused videos: the player requests the rest again. */
const IDLE_TIMEOUT_MS = MINUTE_MS

/** Time limit for receiving a request: enough for 200 MB over a slow network. */
const MAX_UPLOAD_MS = 30 * MINUTE_MS

export interface ServerOptions {
  dataDir: string
  appDir?: string
  now?: Context['now']
  sendCode?: Context['sendCode']
  sendText?: Context['sendText']
  makeFile?: Context['makeFile']
  freeBytes?: Context['freeBytes']
}

export interface RunningServer {
  app: FastifyInstance
  context: Context
}

interface PreparedServer extends RunningServer {
  /** Opens the data folder, lets `fill` add data, and then answers the requests that have been waiting. */
  open: <Filled>(fill: () => Filled | Promise<Filled>) => Promise<Filled>
}

/** Creates the server and opens its data folder. */
export async function openServer(options: ServerOptions): Promise<RunningServer> {
  const { app, context, open } = await prepareServer(options)
  await open(() => {})
  return { app, context }
}

/**
 * Creates the server without touching its data folder, which another server may be using. So the caller
 * listens before `open`: that fails if the other server has the same port.
 */
export async function prepareServer(options: ServerOptions): Promise<PreparedServer> {
  const filesDir = join(options.dataDir, 'files')
  const tempDir = join(options.dataDir, 'unfinished')
  const connections = new WebSocketConnections()
  const now = options.now ?? Date.now
  const context = {
    now,
    rateLimiter: new RateLimiter(now),
    sendCode: options.sendCode ?? printingSender.sendCode,
    sendText: options.sendText ?? printingSender.sendText,
    pushFrame: (userId, frame) => connections.send(userId, frame),
    disconnectSignedOut: (userId) => connections.disconnectSignedOut(userId),
    filesDir,
    makeFile: options.makeFile ?? (async () => {}),
    freeBytes: options.freeBytes ?? (() => freeBytes(filesDir)),
    tempDir,
  } as Context // `open` adds the rest

  let markReady = (): void => {}
  const ready = new Promise<void>((resolve) => (markReady = resolve))
  const app = fastify({
    bodyLimit: DEFAULT_BODY_LIMIT,
    connectionTimeout: IDLE_TIMEOUT_MS,
    requestTimeout: MAX_UPLOAD_MS,
    routerOptions: { ignoreTrailingSlash: true },
    trustProxy: settings.trustedProxies, // they report the client's IP address
  })
  app.addHook('onRequest', () => ready)
  setSecurityHeaders(app)
  await addBodyParsers(app)
  await app.register(multipart)
  await app.register(websocket, { options: { maxPayload: 1024 } })
  if (settings.appOrigin) allowCors(app, settings.appOrigin)
  rememberOrigins(app)
  resolveLogins(app, context)
  storeAnswers(app, context)
  enforceRateLimits(app, context)
  queueRequests(app)
  handleErrors(app)
  await app.register(async (scope) => {
    wrapReplies(scope)
    replayAnswers(scope)
    compressReplies(scope)
    for (const add of routes) add(scope, context)
  })
  storageRoutes(app, context)
  await app.register(async (scope) => webSocketRoute(scope, context, connections))
  redirectSharedLinks(app, context)
  serveUpdates(app, join(options.dataDir, 'updates'))
  serveWebsite(app, options.appDir ?? settings.appDir)

  let stopJobs = (): void => {}
  app.addHook('onClose', async () => {
    stopJobs()
    context.db?.close()
  })
  return {
    app,
    context,
    async open(fill) {
      rmSync(tempDir, { recursive: true, force: true })
      for (const folder of [filesDir, tempDir]) restrictFolder(folder) // uploads include photos of identity cards
      context.db = new Database(join(options.dataDir, 'baizhou.sqlite'))
      context.db.vacuum()
      context.db.skipLostIds()
      context.secret = ownSecret(context.db)
      const filled = await fill()
      stopJobs = startBackgroundJobs(context)
      markReady()
      return filled
    },
  }
}

/**
 * Security headers: stored content can't run scripts, even when opened directly, and only this
 * site and `APP_ORIGIN` can embed its pages. The app defines its remaining policy in its own HTML. Browsers store no
 * replies, which would stay on the phone after a logout; files and pictures set a `cache-control` of their own.
 */
function setSecurityHeaders(app: FastifyInstance): void {
  const frameAncestors = `frame-ancestors 'self' ${settings.appOrigin}`.trim()
  const headers = {
    'x-content-type-options': 'nosniff',
    'referrer-policy': 'same-origin',
    'cache-control': 'no-store',
  }
  const strictPolicy = `default-src 'none'; img-src 'self'; media-src 'self'; style-src 'unsafe-inline'; ${frameAncestors}`
  app.addHook('onRequest', async (request, reply) => {
    const isApp = request.routeOptions.url === WEBSITE_ROUTE
    reply.headers({ ...headers, 'content-security-policy': isApp ? frameAncestors : strictPolicy })
  })
}

/**
 * CORS: lets an app from another origin (`APP_ORIGIN`) call this server, and answers the browser's preflight
 * requests.
 */
function allowCors(app: FastifyInstance, origin: string): void {
  app.addHook('onRequest', async (request, reply) => {
    reply.headers({
      'access-control-allow-origin': origin,
      'access-control-allow-credentials': 'true',
      'access-control-expose-headers': 'date, knows-idempotency-key',
    })
    if (request.method !== 'OPTIONS') return
    return reply
      .headers({
        'access-control-allow-headers': 'authorization, content-type, idempotency-key',
        'access-control-allow-methods': 'GET, POST, DELETE',
        'access-control-max-age': '7200',
      })
      .code(204)
      .send()
  })
}

/** Wraps the result of each handler into the reply format, as its `data`. */
function wrapReplies(app: FastifyInstance): void {
  app.addHook('onRoute', (route) => {
    const handler = route.handler
    route.handler = async function (request, reply) {
      const result = await handler.call(this, request, reply)
      if (result === reply) return reply
      return result instanceof RawReply ? result.body : { code: 0, msg: '', data: result }
    }
  })
}

function handleErrors(app: FastifyInstance): void {
  app.setNotFoundHandler((_request, reply) => reply.code(404).send({ code: 404, msg: '接口不存在' }))

  app.setErrorHandler((error: FastifyError | ApiError, request, reply) => {
    if (error instanceof ApiError) {
      const { code, message: msg, field, data } = error
      return reply.code(error.httpStatus).send({ code, msg, field, data })
    }
    if (error.code === 'ECONNRESET') return reply.send() // the client has disconnected
    if (error.statusCode === 413) return reply.code(413).send({ code: 413, msg: '内容过大' })
    if (error.statusCode && error.statusCode < 500)
      return reply.code(200).send({ code: 400, msg: '请求格式不正确' })

    console.error(`${request.method} ${request.url.split('?')[0]}`, error)
    return reply.code(500).send({ code: 500, msg: '服务器错误' })
  })
}

function freeBytes(folder: string): number {
  const { bavail, bsize } = statfsSync(folder)
  return bavail * bsize
}
