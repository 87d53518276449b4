/*
 * Adds a download route for numbered packages, answering any other name or an absent file as not
 * found.
 */
import { existsSync } from 'node:fs'
import { join } from 'node:path'
import type { FastifyInstance } from 'fastify'
import { sendFile } from '../../http/sendFile'

/** Serves the update packages in `folder`, such as "/updates/1251.wgt". */
export function serveUpdates(app: FastifyInstance, folder: string): void {
  app.get<{ Params: { name: string } }>('/updates/:name', (request, reply) => {
    const { name } = request.params
    const path = join(folder, name)
    // The anchored pattern allows digits and ".wgt" only, so no name with a slash can leave the
    // folder.
    if (!/^\d+\.wgt$/.test(name) || !existsSync(path)) return reply.callNotFound()

    return sendFile(request, reply, path, {
      'content-type': 'application/octet-stream',
      'cache-control': 'no-cache',
    })
  })
}
