-- Figures count each person once, and nobody for their own content. They stay when a user clears their history, but
-- not when the account is deleted.
DROP TRIGGER marks_added_content;
DROP TRIGGER marks_removed_content;
CREATE TRIGGER marks_added_content AFTER INSERT ON marks WHEN new.kind IN('like', 'collect', 'go', 'view') BEGIN
  UPDATE content SET likes = likes + (new.kind = 'like'), collects = collects + (new.kind = 'collect'),
    visits = visits + (new.kind = 'go'), views = views + (new.kind = 'view' AND user_id <> new.user_id)
    WHERE id = new.target_id;
END;
CREATE TRIGGER marks_removed_content AFTER DELETE ON marks WHEN old.kind IN('like', 'collect', 'go', 'view') BEGIN
  UPDATE content SET likes = likes - (old.kind = 'like'), collects = collects - (old.kind = 'collect'),
    visits = visits - (old.kind = 'go'), views = views - (old.kind = 'view' AND user_id <> old.user_id
      AND EXISTS(SELECT 1 FROM users WHERE id = old.user_id AND deleted_at IS NOT NULL)) WHERE id = old.target_id;
END;
UPDATE content SET views = views - 1 WHERE id IN (SELECT c.id FROM content c INDEXED BY content_a
  CROSS JOIN marks m ON m.user_id = c.user_id AND m.kind = 'view' AND m.target_id = c.id);

ALTER TABLE users ADD COLUMN visitors INT NOT NULL DEFAULT 0; -- people who have viewed the user's tours and visas
CREATE VIEW product_views AS
  SELECT c.user_id AS seller_id, m.user_id, m.target_id FROM content c
    JOIN marks m ON m.kind = 'view' AND m.target_id = c.id AND m.user_id <> c.user_id WHERE c.kind IN(11, 12);
CREATE TRIGGER marks_added_visitor AFTER INSERT ON marks WHEN new.kind = 'view' BEGIN
  UPDATE users SET visitors = visitors + 1
    WHERE id = (SELECT seller_id FROM product_views WHERE target_id = new.target_id AND user_id = new.user_id)
      AND NOT EXISTS(SELECT 1 FROM product_views
        WHERE seller_id = users.id AND user_id = new.user_id AND target_id <> new.target_id);
END;
CREATE TRIGGER marks_removed_visitor AFTER DELETE ON marks
WHEN old.kind = 'view' AND EXISTS(SELECT 1 FROM users WHERE id = old.user_id AND deleted_at IS NOT NULL) BEGIN
  UPDATE users SET visitors = visitors - 1
    WHERE id = (SELECT user_id FROM content WHERE id = old.target_id AND kind IN(11, 12) AND user_id <> old.user_id)
      AND NOT EXISTS(SELECT 1 FROM product_views WHERE seller_id = users.id AND user_id = old.user_id);
END;
UPDATE users SET visitors = n
  FROM (SELECT seller_id, count(DISTINCT user_id) AS n FROM product_views GROUP BY seller_id) WHERE id = seller_id;

-- A user watches a topic as long as their history contains one of its posts by somebody else.
DROP TRIGGER marks_added_watcher;
DROP TRIGGER marks_removed_watcher;
DROP TRIGGER topic_content_added;
ALTER TABLE topic_watchers ADD COLUMN posts INT NOT NULL DEFAULT 1; -- the topic's posts in the user's history
CREATE VIEW topic_views AS
  SELECT t.topic_id, t.content_id, m.user_id, m.at FROM topic_content t JOIN content c ON c.id = t.content_id
    JOIN marks m ON m.kind = 'view' AND m.target_id = c.id AND m.user_id <> c.user_id;
CREATE TRIGGER marks_added_watcher AFTER INSERT ON marks WHEN new.kind = 'view' BEGIN
  INSERT INTO topic_watchers
    SELECT topic_id, user_id, at, 1 FROM topic_views WHERE content_id = new.target_id AND user_id = new.user_id
    ON CONFLICT DO UPDATE SET posts = posts + 1;
END;
CREATE TRIGGER marks_removed_watcher AFTER DELETE ON marks
WHEN old.kind = 'view' AND old.user_id <> (SELECT user_id FROM content WHERE id = old.target_id) BEGIN
  UPDATE topic_watchers SET posts = posts - 1 WHERE user_id = old.user_id
    AND topic_id IN (SELECT topic_id FROM topic_content WHERE content_id = old.target_id);
  DELETE FROM topic_watchers WHERE user_id = old.user_id AND posts <= 0
    AND topic_id IN (SELECT topic_id FROM topic_content WHERE content_id = old.target_id);
END;
CREATE TRIGGER topic_content_added AFTER INSERT ON topic_content BEGIN
  UPDATE topic_content SET at = (SELECT published_at FROM content WHERE id = new.content_id)
    WHERE topic_id = new.topic_id AND content_id = new.content_id;
  INSERT INTO topic_watchers
    SELECT topic_id, user_id, at, 1 FROM topic_views WHERE topic_id = new.topic_id AND content_id = new.content_id
    ON CONFLICT DO UPDATE SET posts = posts + 1;
END;

CREATE TABLE watching(topic_id INT, user_id INT, at INT, posts INT, PRIMARY KEY(topic_id, user_id)) WITHOUT ROWID;
INSERT INTO watching SELECT topic_id, user_id, min(at), count(*) FROM topic_views GROUP BY topic_id, user_id;
DELETE FROM topic_watchers WHERE NOT EXISTS(
  SELECT 1 FROM watching w WHERE w.topic_id = topic_watchers.topic_id AND w.user_id = topic_watchers.user_id);
INSERT INTO topic_watchers SELECT * FROM watching WHERE true ON CONFLICT DO UPDATE SET posts = excluded.posts;
DROP TABLE watching;
