-- Who has blocked whom. A block that a new account has inherited (`closed_id`) also counts in reverse: to the blocker, it
-- looks as if the new user had blocked them.
CREATE VIEW blocks AS
  SELECT user_id, target_id FROM marks WHERE kind = 'block'
  UNION ALL SELECT target_id, user_id FROM marks WHERE kind = 'block' AND closed_id IS NOT NULL;

-- An earlier version moved a block to the new account, which then had its name in the blacklist. Such a block is older
-- than the account. It becomes an inherited one, and the closed account gets its entry again.
UPDATE marks SET closed_id = (SELECT closed.id FROM users closed JOIN users u ON u.id = marks.target_id
    WHERE closed.deleted_at BETWEEN marks.at AND u.created_at AND closed.id NOT IN (SELECT user_id FROM closed_numbers)
    ORDER BY closed.deleted_at DESC LIMIT 1)
  WHERE kind = 'block' AND closed_id IS NULL
    AND at < (SELECT created_at FROM users WHERE id = target_id AND deleted_at IS NULL);
INSERT OR IGNORE INTO marks(user_id, kind, target_id, at)
  SELECT user_id, kind, closed_id, at FROM marks WHERE kind = 'block' AND closed_id IS NOT NULL;
