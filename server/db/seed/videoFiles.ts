/*
 * Describes the media files of the demo data and stores them. Keys are computed from the file
 * names when the module is loaded, so posts can refer to a video through videoFileFields,
 * independently of addVideoFiles, which reads the files and adds them. seed.test.ts checks that
 * the keys in use and the stored files match.
 */
import { readFileSync } from 'node:fs'
import type { Context } from '../../context'
import { AUTHOR_IDS } from './authors'
import { addFile, fileKey } from './insert'

/**
 * The size is stated here and not read from the file, so it must be corrected by hand if a video
 * is replaced.
 */
const videoFile = (name: string, width: number, height: number) => ({
  name,
  key: fileKey(name),
  width,
  height,
})
const tall = (name: string) => videoFile(name, 540, 960)
const wide = (name: string) => videoFile(name, 960, 540)

/** Files of the demo videos. */
export const VIDEO_FILES = {
  hall: tall('hall.mp4'),
  tea: tall('tea.mp4'),
  city: wide('city.mp4'),
  bear: tall('bear.mp4'),
  green: tall('green.mp4'),
  robot: tall('robot.mp4'),
  frankfurt: wide('frankfurt.mp4'),
  booth: tall('booth.mp4'),
  market: tall('market.mp4'),
  cabin: tall('cabin.mp4'),
  solar: tall('solar.mp4'),
  port: tall('port.mp4'),
  linen: tall('linen.mp4'),
  factory: tall('factory.mp4'),
  serum: tall('serum.mp4'),
  stage: tall('stage.mp4'),
}

export type VideoFile = keyof typeof VIDEO_FILES

/** The fields that a video post stores about its file. */
export function videoFileFields(name: VideoFile): object {
  const { key, width, height } = VIDEO_FILES[name]
  return { videos: key, videoWidth: width, videoHeight: height }
}

/**
 * Stored as the length of each video, whatever its file contains.
 */
const VIDEO_SECONDS = 24

/** A voice message: five seconds from a tea table. */
export const VOICE = fileKey('voice.m4a')

export function addVideoFiles(context: Context): void {
  for (const { name, width, height } of Object.values(VIDEO_FILES))
    addFile(context, AUTHOR_IDS.videos, name, bytesOf(name), { width, height, seconds: VIDEO_SECONDS })
  addFile(context, AUTHOR_IDS.designer, 'voice.m4a', bytesOf('voice.m4a'))
}

/**
 * Resolves names relative to this module, so the working directory doesn't matter. A missing file
 * throws and stops the seeding.
 */
const bytesOf = (name: string): Buffer => readFileSync(new URL(`videos/${name}`, import.meta.url))
