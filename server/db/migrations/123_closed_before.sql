-- Earlier versions have left more of a closed account: its name in notices about business cards and in the first line of
-- groups, and files that nothing shows. What a deletion removes today goes of them, too.
DELETE FROM notices WHERE type = 8 AND link GLOB '/pages/messages/*'
  AND actor_id IN (SELECT id FROM users WHERE deleted_at IS NOT NULL);
INSERT OR IGNORE INTO departures SELECT id, 1 FROM users WHERE deleted_at IS NOT NULL;
