-- Keys of deleted files. Old comments, messages and links still contain them, so no new file may get one.
CREATE TABLE spent_keys(key TEXT PRIMARY KEY) WITHOUT ROWID;
CREATE TRIGGER files_gone AFTER DELETE ON files BEGIN
  INSERT OR IGNORE INTO spent_keys VALUES(old.key);
END;

-- Storage used per user.
DROP INDEX files_u;
CREATE INDEX files_u ON files(user_id, size);
