import { parse } from 'node:querystring'
import formBodies from '@fastify/formbody'
import type { FastifyInstance } from 'fastify'
import { isTooComplex } from './jsonComplexity'
import { DEFAULT_BODY_LIMIT } from './rateLimits'
import { ApiError } from './reply'
import { waitForTurn } from './fairQueue'

/** Further fields of a form are ignored: no form of the app has that many. */
const MAX_FIELDS = 300

/** Parses forms and JSON, and limits the cost of hostile bodies. Long JSON waits for its turn in the fair queue. */
export async function addBodyParsers(app: FastifyInstance): Promise<void> {
  await app.register(formBodies, { parser: (text) => parse(text, '&', '=', { maxKeys: MAX_FIELDS }) })

  const parseJson = app.getDefaultJsonParser('error', 'error')
  app.addContentTypeParser('application/json', { parseAs: 'string' }, (request, text: string, done) => {
    const parseText = (): void => {
      if (isTooComplex(text)) done(new ApiError(413, '内容过大', 413))
      else void parseJson(request, text, done)
    }
    if (text.length <= DEFAULT_BODY_LIMIT) parseText()
    else void waitForTurn(request).then(parseText)
  })
}
