-- What is deleted keeps its row: the app still has to know that it was there, and whose. Its words, pictures and places
-- go with it. Who has booked or bought something sees its title, its pictures and where it takes place all the same.
CREATE TABLE leftovers(                -- what else repeats it, lies below it or was shown by it alone may be much,
  place TEXT NOT NULL,                 -- and goes right after: of a content, comment or message
  id INT NOT NULL,
  PRIMARY KEY(place, id)
) WITHOUT ROWID;

CREATE TRIGGER content_erased AFTER UPDATE OF deleted_at ON content WHEN new.deleted_at IS NOT NULL BEGIN
  INSERT OR IGNORE INTO leftovers VALUES('content', new.id);
  UPDATE content SET body = '', data = '{}', remark = NULL, power_ids = '[]', city = NULL, lat = NULL, lng = NULL,
    region_id = NULL, link_id = NULL, title = iif(is_ordered, title, ''), imgs = iif(is_ordered, imgs, ''),
    place = iif(is_ordered, place, NULL), address = iif(is_ordered, address, NULL)
    FROM (SELECT EXISTS(SELECT 1 FROM orders WHERE content_id = new.id) AS is_ordered) WHERE id = new.id;
END;
CREATE TRIGGER comments_erased AFTER UPDATE OF deleted_at ON comments WHEN new.deleted_at IS NOT NULL BEGIN
  INSERT OR IGNORE INTO leftovers VALUES('comment', new.id);
  UPDATE comments SET body = '', imgs = '', city = NULL WHERE id = new.id;
END;
CREATE TRIGGER messages_erased AFTER UPDATE OF recalled_at ON messages WHEN new.recalled_at IS NOT NULL BEGIN
  INSERT OR IGNORE INTO leftovers VALUES('message', new.id);
  INSERT OR IGNORE INTO shown_files SELECT new.media, 'message', new.id WHERE new.media IS NOT NULL;
  UPDATE messages SET content = '', media = NULL WHERE id = new.id;
END;

-- The same for what was deleted before.
UPDATE content SET deleted_at = deleted_at WHERE deleted_at IS NOT NULL;
UPDATE comments SET deleted_at = deleted_at WHERE deleted_at IS NOT NULL;
UPDATE messages SET recalled_at = recalled_at WHERE recalled_at IS NOT NULL;
INSERT INTO config SELECT 'gaps', 'full' WHERE EXISTS(SELECT 1 FROM users); -- of the file, see database.ts

-- By these it is found: notices that quote a comment, and files.
CREATE INDEX notices_quotes ON notices(comment_id) WHERE comment_id IS NOT NULL;
CREATE INDEX shown_files_i ON shown_files(id, place);

-- Whoever shows a picture as his own keeps it, also one that somebody else has uploaded.
CREATE INDEX users_avatar ON users(avatar) WHERE avatar IS NOT NULL;
CREATE INDEX users_cover ON users(cover) WHERE cover IS NOT NULL;
CREATE INDEX users_trail ON users(trail_cover) WHERE trail_cover IS NOT NULL;
CREATE INDEX topics_cover ON topics(cover) WHERE cover IS NOT NULL;
