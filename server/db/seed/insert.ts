import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Context } from '../../context'
import { extensionOf, kindOfFile, mimeOf } from '../../services/files/fileTypes'
import { type Kind, publicStatus } from '../../services/content/kinds'
import type { MarkKind } from '../../services/content/marks'
import { sha256 } from '../../services/secrets'
import type { Picture } from './pictures'

/** Columns set by the demo data or a test. All others have defaults. */
type Row = Record<string, unknown>

export interface NewUser extends Row {
  nickname?: string
  phone?: string
}

export interface NewContent extends Row {
  kind: Kind
  user_id: number
}

export function addUser({ db, now }: Context, user: NewUser = {}): number {
  return db.insert('users', { nickname: '小舟', created_at: now(), ...user })
}

/** Adds content, published now by default. */
export function addContent({ db, now }: Context, content: NewContent): number {
  return db.insert('content', {
    status: publicStatus(content.kind),
    created_at: content.published_at ?? now(),
    published_at: now(),
    ...content,
  })
}

/** `kind` is "comment", "review" (with a score) or "danmu" (danmaku, with their second in the video). */
export function addComment(
  { db, now }: Context,
  comment: { content_id: number; user_id: number } & Row,
): number {
  return db.insert('comments', { kind: 'comment', body: '不错', created_at: now(), ...comment })
}

/** Adds a like, follow, view … */
export function addMark(
  { db, now }: Context,
  userId: number,
  kind: MarkKind,
  targetId: number,
  at = now(),
): number {
  return db.insert('marks', { user_id: userId, kind, target_id: targetId, at })
}

/** The key depends only on the name, so file addresses stay the same in a new database. */
export const fileKey = (name: string): string => `${sha256(name).slice(0, 32)}.${extensionOf(name, 'image')}`

export function addFile(
  { db, now, filesDir }: Context,
  userId: number,
  name: string,
  bytes: Buffer,
  row: Row = {},
): string {
  const key = fileKey(name)
  writeFileSync(join(filesDir, key), bytes)
  db.insert('files', {
    key,
    user_id: userId,
    kind: kindOfFile(key),
    name,
    size: bytes.length,
    mime: mimeOf(key),
    created_at: now(),
    ...row,
  })
  return key
}

/** Registers a picture that is drawn later, at its first request or when the server has time. */
export function addPicture(
  { db, now }: Context,
  userId: number,
  { key, name, width, height }: Picture,
  row: Row = {},
): void {
  db.insert('files', {
    key,
    user_id: userId,
    kind: 'image',
    name,
    mime: 'image/jpeg',
    width,
    height,
    created_at: now(),
    ...row,
  })
}
