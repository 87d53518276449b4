-- A user's favourites, likes … by time; current and upcoming exhibitions and activities.
CREATE INDEX marks_u ON marks(user_id, kind, at);
CREATE INDEX content_e ON content(public, kind, end_at);

-- Full-text index of nicknames, by bigrams: finds any part of a name, in any language, without a full scan. `pairs`
-- is an SQL function of the server (bigrams.ts).
CREATE VIRTUAL TABLE user_names USING fts5(
  pairs, content = '', contentless_delete = 1, prefix = 1, tokenize = "unicode61 categories 'L* M* N* P* S*'"
);
INSERT INTO user_names(rowid, pairs)
  SELECT id, pairs(nickname) FROM users WHERE deleted_at IS NULL;

CREATE TRIGGER users_added AFTER INSERT ON users WHEN new.deleted_at IS NULL BEGIN
  INSERT INTO user_names(rowid, pairs) VALUES(new.id, pairs(new.nickname));
END;
CREATE TRIGGER users_renamed AFTER UPDATE OF nickname, deleted_at ON users BEGIN
  DELETE FROM user_names WHERE rowid = new.id;
  INSERT INTO user_names(rowid, pairs)
    SELECT new.id, pairs(new.nickname) WHERE new.deleted_at IS NULL;
END;
