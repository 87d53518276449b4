import { readFileSync } from 'node:fs'
import type { Context } from '../../context'
import { BY } from './content/authors'
import { addFile } from './insert'

const FILMS = [
  { name: 'hall.mp4', width: 540, height: 960 },
  { name: 'tea.mp4', width: 540, height: 960 },
  { name: 'city.mp4', width: 960, height: 540 },
]

/** A film that demo videos play, under the key of its stored file. */
export interface Film {
  key: string
  width: number
  height: number
}

export function addFilms(context: Context): Film[] {
  return FILMS.map(({ name, width, height }) => {
    const bytes = readFileSync(new URL(`films/${name}`, import.meta.url))
    return { key: addFile(context, BY.film, name, bytes, { width, height }), width, height }
  })
}

/** A voice message: five seconds from a tea table. */
export function addVoice(context: Context): string {
  const bytes = readFileSync(new URL('films/voice.m4a', import.meta.url))
  return addFile(context, BY.designer, 'voice.m4a', bytes)
}
