/*
 * Requests a missing path through `sendFile` in a bare fastify app: the failed `stat` must lead to
 * `callNotFound`.
 */
import fastify from 'fastify'
import { expect, test } from 'vitest'
import { sendFile } from './sendFile'

test('a file that was deleted while the request was running gets a 404', async () => {
  const app = fastify()
  app.get('/', (request, reply) => sendFile(request, reply, 'gone.png', { 'content-type': 'image/png' }))
  expect(await app.inject('/')).toMatchObject({ statusCode: 404 })
})
