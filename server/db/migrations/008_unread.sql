-- Unread counter per member, updated with each message, so that a badge needs no counting.
ALTER TABLE members ADD COLUMN unread INT NOT NULL DEFAULT 0;
UPDATE members SET unread = (
  SELECT count(*) FROM messages x
  WHERE x.chat_id = members.chat_id AND x.id > max(members.read_id, members.clear_id)
    AND x.user_id <> members.user_id AND x.recalled_at IS NULL
    AND NOT EXISTS(SELECT 1 FROM marks WHERE kind = 'hide' AND user_id = members.user_id AND target_id = x.id));

CREATE INDEX messages_r ON messages(ref_id) WHERE ref_id IS NOT NULL; -- invitations to a group
