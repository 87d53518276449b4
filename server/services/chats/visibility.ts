/** SQL condition: whether the member "m" still sees the message "x". */
export const MESSAGE_VISIBLE = `(x.id > m.clear_id
  AND NOT EXISTS(SELECT 1 FROM marks WHERE user_id = m.user_id AND kind = 'hide' AND target_id = x.id))`
