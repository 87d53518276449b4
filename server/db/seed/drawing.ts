import { existsSync } from 'node:fs'
import { rename, writeFile } from 'node:fs/promises'
import { basename, join } from 'node:path'
import { allPictures, render } from './pictures'

const running = new Map<string, Promise<void>>()

/** Draws the demo picture for `path`, unless it exists or is being drawn. */
export function drawDemoPicture(path: string): Promise<void> {
  const drawing = running.get(path) ?? draw(path).finally(() => running.delete(path))
  running.set(path, drawing)
  return drawing
}

/** Draws all missing pictures, one by one, so that requested ones don't have to wait. */
export async function drawDemoPictures(folder: string): Promise<void> {
  for (const { key } of allPictures()) await drawDemoPicture(join(folder, key))
}

async function draw(path: string): Promise<void> {
  const picture = allPictures().find(({ key }) => key === basename(path))
  if (!picture || existsSync(path)) return

  await writeFile(`${path}.part`, await render(picture))
  await rename(`${path}.part`, path)
}
