CREATE TABLE edits(                    -- a public post as its author is changing it; others see the old one until it is published
  content_id INTEGER PRIMARY KEY REFERENCES content,
  user_id INT NOT NULL,
  row TEXT NOT NULL CHECK(json_valid(row)), -- the columns of `content` that it has
  at INT NOT NULL
);
CREATE INDEX edits_u ON edits(user_id, at);
CREATE TRIGGER content_edit_ends AFTER UPDATE OF status, deleted_at ON content WHEN new.public = 0 BEGIN
  DELETE FROM edits WHERE content_id = new.id;
END;

CREATE INDEX users_nickname ON users(nickname);
