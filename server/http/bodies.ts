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

/** Reads forms and JSON, whoever sends them, at no more cost than what people write. */
export async function readBodies(app: FastifyInstance): Promise<void> {
  await app.register(formBodies, { parser: (text) => parse(text, '&', '=', { maxKeys: MOST_NAMES }) })

  const parseJson = app.getDefaultJsonParser('error', 'error')
  app.addContentTypeParser('application/json', { parseAs: 'string' }, (request, text: string, done) => {
    if (text.length <= ORDINARY_BODY) return void parseJson(request, text, done)
    void takeTurn(request).then(() => {
      if (isIntricate(text)) done(new Refusal(413, '内容过大', 413))
      else void parseJson(request, text, done)
    })
  })
}

/** Looks at each letter once: a pattern takes ten times as long where strings are short. */
function isIntricate(text: string): boolean {
  let isString = false
  let between = 0
  for (let at = 0; at < text.length && between <= MOST_BETWEEN; at++) {
    const letter = text[at]
    if (letter === '"') isString = !isString
    else if (!isString) between += 1
    else if (letter === '\\') at += 1 // what follows ends no string
  }
  return between > MOST_BETWEEN
}
