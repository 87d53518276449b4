import { parse } from 'node:querystring'
import formBodies from '@fastify/formbody'
import type { FastifyInstance } from 'fastify'
import { ORDINARY_BODY } from './limits'
import { Refusal } from './reply'
import { takeTurn } from './turns'

/** Names beyond these are left out: no form has so many. */
const MOST_NAMES = 300

/** So much of a long JSON text may stand between its strings. Lists and records take a hundred times as long to read. */
const MOST_BETWEEN = 16 * 1024

/** A string, or the rest of the text when it never ends: nothing is looked at twice. */
const STRING = /"(?:[^"\\]+|\\.?)*(?:"|$)/gs

/** Reads forms and JSON, whoever sends them, at no more cost than what people write. */
export async function readBodies(app: FastifyInstance): Promise<void> {
  await app.register(formBodies, { parser: (text) => parse(text, '&', '=', { maxKeys: MOST_NAMES }) })

  const parseJson = app.getDefaultJsonParser('error', 'error')
  app.addContentTypeParser('application/json', { parseAs: 'string' }, (request, text: string, done) => {
    if (text.length <= ORDINARY_BODY) return void parseJson(request, text, done)
    void takeTurn(request).then(() => {
      const isIntricate = text.replace(STRING, '').length > MOST_BETWEEN
      if (isIntricate) done(new Refusal(413, '内容过大', 413))
      else void parseJson(request, text, done)
    })
  })
}
