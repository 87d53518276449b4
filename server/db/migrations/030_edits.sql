CREATE TABLE edits(                    -- unpublished changes to public posts; others still see the published version
  content_id INTEGER PRIMARY KEY REFERENCES content,
  user_id INT NOT NULL,
  row TEXT NOT NULL CHECK(json_valid(row)), -- changed columns of `content`
  at INT NOT NULL
);
CREATE INDEX edits_u ON edits(user_id, at);
CREATE TRIGGER content_edit_ends AFTER UPDATE OF status, deleted_at ON content WHEN new.public = 0 BEGIN
  DELETE FROM edits WHERE content_id = new.id;
END;

CREATE INDEX users_nickname ON users(nickname);
