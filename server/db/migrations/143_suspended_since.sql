-- Since when an account is suspended. For those that already are, the time begins now.
ALTER TABLE users ADD COLUMN suspended_at INT;
UPDATE users SET suspended_at = unixepoch() * 1000 WHERE suspended IS NOT NULL;

-- The hash of a suspended account's number stays without blocks and reports, too.
ALTER TABLE closed_numbers ADD COLUMN suspended TEXT;
ALTER TABLE closed_numbers ADD COLUMN suspended_at INT;
DROP TRIGGER marks_unblocked;
DROP TRIGGER reports_closed;
CREATE TRIGGER marks_unblocked AFTER DELETE ON marks WHEN old.kind = 'block'
  AND NOT EXISTS(SELECT 1 FROM marks WHERE kind = 'block' AND target_id = old.target_id)
  AND NOT EXISTS(SELECT 1 FROM reports WHERE type = 'user' AND target_id = old.target_id) BEGIN
  DELETE FROM closed_numbers WHERE user_id = old.target_id AND suspended IS NULL;
END;
CREATE TRIGGER reports_closed AFTER DELETE ON reports WHEN old.type = 'user'
  AND NOT EXISTS(SELECT 1 FROM marks WHERE kind = 'block' AND target_id = old.target_id)
  AND NOT EXISTS(SELECT 1 FROM reports WHERE type = 'user' AND target_id = old.target_id) BEGIN
  DELETE FROM closed_numbers WHERE user_id = old.target_id AND suspended IS NULL;
END;
