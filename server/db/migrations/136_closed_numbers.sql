-- The phone numbers of deleted accounts, as keyed hashes, while others still block or report these accounts: a new
-- account with the same number takes over the blocks and reports.
CREATE TABLE closed_numbers(
  user_id INTEGER PRIMARY KEY REFERENCES users,
  hash TEXT NOT NULL
);
CREATE INDEX closed_numbers_h ON closed_numbers(hash);
CREATE INDEX reports_t ON reports(type, target_id);

CREATE TRIGGER marks_unblocked AFTER DELETE ON marks WHEN old.kind = 'block'
  AND NOT EXISTS(SELECT 1 FROM marks WHERE kind = 'block' AND target_id = old.target_id)
  AND NOT EXISTS(SELECT 1 FROM reports WHERE type = 'user' AND target_id = old.target_id) BEGIN
  DELETE FROM closed_numbers WHERE user_id = old.target_id;
END;
CREATE TRIGGER reports_closed AFTER DELETE ON reports WHEN old.type = 'user'
  AND NOT EXISTS(SELECT 1 FROM marks WHERE kind = 'block' AND target_id = old.target_id)
  AND NOT EXISTS(SELECT 1 FROM reports WHERE type = 'user' AND target_id = old.target_id) BEGIN
  DELETE FROM closed_numbers WHERE user_id = old.target_id;
END;
