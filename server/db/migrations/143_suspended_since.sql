-- Since when an account is suspended. For those that already are, the time begins now.
ALTER TABLE users ADD COLUMN suspended_at INT;
UPDATE users SET suspended_at = unixepoch() * 1000 WHERE suspended IS NOT NULL;
