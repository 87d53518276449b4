-- All places that have ever referred to a file. Before it is deleted, they are checked: one may still show it.
CREATE TABLE shown_files(
  key TEXT NOT NULL,
  place TEXT NOT NULL,                 -- content, edit (by the id of its content), comment or message
  id INT NOT NULL,
  PRIMARY KEY(key, place, id)
) WITHOUT ROWID;

INSERT OR IGNORE INTO shown_files
  SELECT value, 'content', c.id FROM content c, json_each(file_keys(c.imgs || ' ' || c.body || ' ' || c.data))
  UNION ALL SELECT value, 'edit', content_id FROM edits e, json_each(file_keys(e.row))
  UNION ALL SELECT value, 'comment', r.id FROM comments r, json_each(file_keys(r.imgs)) WHERE r.imgs <> '';

CREATE TRIGGER content_files_added AFTER INSERT ON content BEGIN
  INSERT OR IGNORE INTO shown_files
    SELECT value, 'content', new.id FROM json_each(file_keys(new.imgs || ' ' || new.body || ' ' || new.data));
END;
CREATE TRIGGER content_files_changed AFTER UPDATE OF imgs, body, data ON content BEGIN
  INSERT OR IGNORE INTO shown_files
    SELECT value, 'content', new.id FROM json_each(file_keys(new.imgs || ' ' || new.body || ' ' || new.data));
END;
CREATE TRIGGER edit_files_added AFTER INSERT ON edits BEGIN
  INSERT OR IGNORE INTO shown_files SELECT value, 'edit', new.content_id FROM json_each(file_keys(new.row));
END;
CREATE TRIGGER comment_files_added AFTER INSERT ON comments WHEN new.imgs <> '' BEGIN
  INSERT OR IGNORE INTO shown_files SELECT value, 'comment', new.id FROM json_each(file_keys(new.imgs));
END;

-- Columns with a single file key have indexes instead.
DROP INDEX IF EXISTS content_films;
DROP INDEX IF EXISTS messages_films;
CREATE INDEX messages_media ON messages(media) WHERE media IS NOT NULL;
CREATE INDEX stickers_url ON stickers(url);
CREATE INDEX chats_avatar ON chats(avatar) WHERE avatar IS NOT NULL;
