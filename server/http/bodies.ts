import { parse } from 'node:querystring'
import formBodies from '@fastify/formbody'
import type { FastifyInstance } from 'fastify'
import { isIntricate } from './intricate'
import { ORDINARY_BODY } from './limits'
import { Refusal } from './reply'
import { takeTurn } from './turns'

/** Names beyond these are left out: no form has so many. */
const MOST_NAMES = 300

/** Reads forms and JSON, whoever sends them, at no more cost than what people write. */
export async function readBodies(app: FastifyInstance): Promise<void> {
  await app.register(formBodies, { parser: (text) => parse(text, '&', '=', { maxKeys: MOST_NAMES }) })

  const parseJson = app.getDefaultJsonParser('error', 'error')
  app.addContentTypeParser('application/json', { parseAs: 'string' }, (request, text: string, done) => {
    const read = (): void => {
      if (isIntricate(text)) done(new Refusal(413, '内容过大', 413))
      else void parseJson(request, text, done)
    }
    if (text.length <= ORDINARY_BODY) read()
    else void takeTurn(request).then(read)
  })
}
