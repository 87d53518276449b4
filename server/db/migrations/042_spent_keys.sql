-- The keys of files that have gone. Old comments, messages and links still name them, so nobody gets one again.
CREATE TABLE spent_keys(key TEXT PRIMARY KEY) WITHOUT ROWID;
CREATE TRIGGER files_gone AFTER DELETE ON files BEGIN
  INSERT OR IGNORE INTO spent_keys VALUES(old.key);
END;

-- How much a user has stored.
DROP INDEX files_u;
CREATE INDEX files_u ON files(user_id, size);
