-- Nothing that a suspended user has published is found or opened, until they are restored.
CREATE INDEX users_suspended ON users(id) WHERE suspended IS NOT NULL;

-- 1: its author is suspended, or the author of the comment above it.
ALTER TABLE comments ADD COLUMN hidden INT NOT NULL DEFAULT 0;

DROP VIEW searched_content;
CREATE VIEW searched_content AS     -- what `content_words` contains, as parameters of the SQL function `words`
  SELECT c.id, c.kind, c.title, substr(c.body, 1, 20000) AS body, c.city, c.place, region.name AS region, above.name AS province,
    top.name AS country, strftime('%Y', c.start_at / 1000 + 28800, 'unixepoch') AS year
  FROM content c LEFT JOIN dics region ON region.id = c.region_id LEFT JOIN dics above ON above.id = region.parent_id
    LEFT JOIN dics top ON top.id = above.parent_id
  WHERE c.public = 1 AND NOT EXISTS(SELECT 1 FROM users WHERE id = c.user_id AND suspended IS NOT NULL);

-- The counters of comments follow both `deleted_at` and `hidden`.
DROP TRIGGER comments_removed;
CREATE TRIGGER comments_shown AFTER UPDATE OF deleted_at, hidden ON comments
WHEN (old.deleted_at IS NULL AND old.hidden = 0) <> (new.deleted_at IS NULL AND new.hidden = 0) BEGIN
  UPDATE content SET comments = comments + change * (old.kind = 'comment' AND old.parent_id = 0),
    answers = answers + change * (old.kind = 'comment' AND old.parent_id > 0),
    reviews = reviews + change * (old.kind = 'review'),
    stars = stars + change * CASE old.kind WHEN 'review' THEN ifnull(old.score, 0) ELSE 0 END
    FROM (SELECT iif(new.deleted_at IS NULL AND new.hidden = 0, 1, -1) AS change) WHERE id = old.content_id;
END;

CREATE TRIGGER users_hidden AFTER UPDATE OF suspended ON users
WHEN (old.suspended IS NULL) <> (new.suspended IS NULL) BEGIN
  UPDATE comments SET hidden = EXISTS(SELECT 1 FROM users WHERE suspended IS NOT NULL
      AND id IN (comments.user_id, (SELECT above.user_id FROM comments above WHERE above.id = comments.parent_id)))
    WHERE id IN (SELECT id FROM comments WHERE user_id = new.id UNION
      SELECT answer.id FROM comments c JOIN comments answer
        ON answer.content_id = c.content_id AND answer.kind = 'comment' AND answer.parent_id = c.id
      WHERE c.user_id = new.id AND c.kind = 'comment' AND c.parent_id = 0);
  UPDATE content SET title = title WHERE user_id = new.id AND public = 1; -- renews the search index
END;

-- Repeats the suspensions that are in force.
CREATE TEMP TABLE suspensions AS SELECT id, suspended FROM users WHERE suspended IS NOT NULL;
UPDATE users SET suspended = NULL WHERE id IN (SELECT id FROM suspensions);
UPDATE users SET suspended = s.suspended FROM suspensions s WHERE s.id = users.id;
DROP TABLE suspensions;
