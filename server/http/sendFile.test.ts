import fastify from 'fastify'
import { expect, test } from 'vitest'
import { sendFile } from './sendFile'

test('a file that has gone since it was found, as while a smaller copy was made, is no fault', async () => {
  const app = fastify()
  app.get('/', (request, reply) => sendFile(request, reply, 'gone.png', { 'content-type': 'image/png' }))
  expect(await app.inject('/')).toMatchObject({ statusCode: 404 })
})
