-- Deleted content, comments and messages keep an empty row: the app must still know that they existed, and whose
-- they were. Content with orders also keeps its title, pictures and place, for its buyers.
CREATE TABLE leftovers(                -- deleted rows whose quotes, comments and files are still to be removed
  place TEXT NOT NULL,                 -- content, comment, message; topic: it has lost a post and may be unused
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

-- Erases what was deleted before this migration.
UPDATE content SET deleted_at = deleted_at WHERE deleted_at IS NOT NULL;
UPDATE comments SET deleted_at = deleted_at WHERE deleted_at IS NOT NULL;
UPDATE messages SET recalled_at = recalled_at WHERE recalled_at IS NOT NULL;
INSERT INTO config SELECT 'gaps', 'full' WHERE EXISTS(SELECT 1 FROM users); -- requests a VACUUM, see database.ts

-- Find notices that quote a deleted comment, and files of deleted rows.
CREATE INDEX notices_quotes ON notices(comment_id) WHERE comment_id IS NOT NULL;
CREATE INDEX shown_files_i ON shown_files(id, place);

-- Find users and topics that still show a picture, also one that another user has uploaded.
CREATE INDEX users_avatar ON users(avatar) WHERE avatar IS NOT NULL;
CREATE INDEX users_cover ON users(cover) WHERE cover IS NOT NULL;
CREATE INDEX users_trail ON users(trail_cover) WHERE trail_cover IS NOT NULL;
CREATE INDEX topics_cover ON topics(cover) WHERE cover IS NOT NULL;
