import { isNamed } from '../accounts/anonymity'

const MAX_AVATARS = 5
/** Latest favourites that are searched for avatars: more than are shown, since some users are anonymous. */
const MAX_SAMPLED = 24

/**
 * SQL expression: avatars of the latest users who have added the exhibition "c" to their favourites, as a JSON list.
 * Leaves out users who have hidden the exhibitions they viewed.
 */
export const COLLECTOR_AVATARS = `
  (SELECT json_group_array(avatar) FROM (SELECT u.avatar
     FROM (SELECT user_id, at FROM marks WHERE kind = 'collect' AND target_id = c.id ORDER BY at DESC LIMIT ${MAX_SAMPLED}) m
     JOIN users u ON u.id = m.user_id
     WHERE u.avatar IS NOT NULL AND ${isNamed('u')} AND (u.id = :me OR NOT instr(u.hidden, '"expos"'))
     ORDER BY m.at DESC LIMIT ${MAX_AVATARS}))`
