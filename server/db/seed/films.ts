import { readFileSync } from 'node:fs'
import type { Context } from '../../context'
import { BY } from './authors'
import { addFile, fileKey } from './insert'

/** The films that demo videos play, each under the key of its stored file. */
export const FILMS = [
  { name: 'hall.mp4', width: 540, height: 960 },
  { name: 'tea.mp4', width: 540, height: 960 },
  { name: 'city.mp4', width: 960, height: 540 },
].map((film) => ({ ...film, key: fileKey(film.name) }))

/** A voice message: five seconds from a tea table. */
export const VOICE = fileKey('voice.m4a')

export function addFilms(context: Context): void {
  for (const { name, width, height } of FILMS)
    addFile(context, BY.film, name, bytesOf(name), { width, height })
  addFile(context, BY.designer, 'voice.m4a', bytesOf('voice.m4a'))
}

const bytesOf = (name: string): Buffer => readFileSync(new URL(`films/${name}`, import.meta.url))
