-- Optimistic concurrency control. Each save of a form has a random id, its `name`. `content.client_id` is that of the
-- latest save. This table keeps all of them, to detect a form that would overwrite something newer.
CREATE TABLE saves(
  id INTEGER PRIMARY KEY,
  user_id INT NOT NULL,
  name TEXT NOT NULL,
  content_id INT NOT NULL REFERENCES content,
  was_published INT NOT NULL DEFAULT 0, -- 1: this save published the entry (for older apps, see legacySaves.ts)
  UNIQUE(user_id, name)
);

-- Until now, `client_id` was the id of the first save, `version` of the latest, `outBy` of the one that published.
INSERT INTO saves(user_id, name, content_id) SELECT user_id, client_id, id FROM content WHERE client_id IS NOT NULL;
INSERT OR IGNORE INTO saves(user_id, name, content_id)
  SELECT user_id, data ->> 'version', id FROM content WHERE data ->> 'version' IS NOT NULL ORDER BY id DESC;
INSERT OR IGNORE INTO saves(user_id, name, content_id)
  SELECT user_id, row ->> 'data' ->> 'version', content_id FROM edits WHERE row ->> 'data' ->> 'version' IS NOT NULL;
-- Tours, visas and activities had no `outBy`: their latest save counts as the one that published them.
UPDATE saves SET was_published = 1 WHERE name =
  (SELECT data ->> iif(kind IN(11, 12, 50), 'version', 'outBy') FROM content c WHERE c.id = content_id);
UPDATE content SET client_id = coalesce(
  (SELECT name FROM edits e JOIN saves s ON s.user_id = e.user_id AND s.name = e.row ->> 'data' ->> 'version'
   WHERE e.content_id = content.id AND s.content_id = content.id),
  (SELECT name FROM saves s
   WHERE s.user_id = content.user_id AND s.name = content.data ->> 'version' AND s.content_id = content.id),
  client_id,
  lower(hex(randomblob(16)))
);
INSERT OR IGNORE INTO saves(user_id, name, content_id) SELECT user_id, client_id, id FROM content;

CREATE TRIGGER content_named AFTER UPDATE OF client_id ON content BEGIN
  INSERT OR IGNORE INTO saves(user_id, name, content_id) VALUES(new.user_id, new.client_id, new.id);
END;

-- Changes without a form also get a new id.
CREATE TRIGGER content_begun AFTER INSERT ON content BEGIN
  UPDATE content SET client_id = ifnull(client_id, lower(hex(randomblob(16)))) WHERE id = new.id;
END;
CREATE TRIGGER content_moved AFTER UPDATE OF status ON content WHEN new.status <> old.status BEGIN
  UPDATE content SET client_id = lower(hex(randomblob(16))) WHERE id = new.id;
END;
CREATE TRIGGER edits_dropped AFTER DELETE ON edits BEGIN
  UPDATE content SET client_id = lower(hex(randomblob(16))) WHERE id = old.content_id;
END;
