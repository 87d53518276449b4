const MAX_AVATARS = 5

/** SQL expression: avatars of the latest users who have added "c" to their favourites, as a JSON list. */
export const COLLECTOR_AVATARS = `
  (SELECT json_group_array(avatar) FROM (SELECT u.avatar FROM marks m JOIN users u ON u.id = m.user_id
     WHERE m.kind = 'collect' AND m.target_id = c.id AND u.avatar IS NOT NULL
     ORDER BY m.at DESC LIMIT ${MAX_AVATARS}))`
