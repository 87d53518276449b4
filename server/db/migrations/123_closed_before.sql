-- Repeats the deletion of closed accounts. Earlier versions left unused files, and the users' names in notices about
-- business cards and in the first message of groups.
DELETE FROM notices WHERE type = 8 AND link GLOB '/pages/messages/*'
  AND actor_id IN (SELECT id FROM users WHERE deleted_at IS NOT NULL);
INSERT OR IGNORE INTO departures SELECT id, 1 FROM users WHERE deleted_at IS NOT NULL;
