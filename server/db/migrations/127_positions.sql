-- A user's position is deleted with the session that reported it, such as when they log out or withdraw consent.
ALTER TABLE tokens ADD COLUMN locates INT NOT NULL DEFAULT 0; -- 1: the user's position comes from this session
CREATE TRIGGER tokens_located AFTER DELETE ON tokens WHEN OLD.locates BEGIN
  UPDATE users SET lat = NULL, lng = NULL, located_at = NULL WHERE id = OLD.user_id;
END;

-- For earlier positions, the session is unknown, so the end of any session deletes them. Positions of the demo data
-- stay: they have no `located_at`.
UPDATE users SET lat = NULL, lng = NULL, located_at = NULL
  WHERE located_at IS NOT NULL AND NOT EXISTS(SELECT 1 FROM tokens WHERE user_id = users.id);
UPDATE tokens SET locates = 1 WHERE user_id IN (SELECT id FROM users WHERE located_at IS NOT NULL);
