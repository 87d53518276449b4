-- Denormalised counters of topics, updated by triggers: watchers, and current popularity. A user who opens a post
-- watches its topics.

ALTER TABLE topics ADD COLUMN watchers INT NOT NULL DEFAULT 0;
-- Exponential decay without updates: a new watcher adds twice as much as one 15 days earlier, so old interest
-- counts less and less.
ALTER TABLE topics ADD COLUMN heat REAL NOT NULL DEFAULT 0;
CREATE INDEX topics_h ON topics(heat);
CREATE INDEX topics_w ON topics(watchers);

CREATE TABLE topic_watchers(topic_id INT, user_id INT, at INT NOT NULL, PRIMARY KEY(topic_id, user_id)) WITHOUT ROWID;
CREATE INDEX topic_watchers_t ON topic_watchers(topic_id, at);

ALTER TABLE topic_content ADD COLUMN at INT; -- publication time
CREATE INDEX topic_content_t ON topic_content(topic_id, at);

CREATE TRIGGER watchers_added AFTER INSERT ON topic_watchers BEGIN
  UPDATE topics SET watchers = watchers + 1, heat = heat + pow(2, (new.at - 1735689600000) / 1296000000.0)
    WHERE id = new.topic_id;
END;
CREATE TRIGGER watchers_removed AFTER DELETE ON topic_watchers BEGIN
  UPDATE topics SET watchers = watchers - 1, heat = heat - pow(2, (old.at - 1735689600000) / 1296000000.0)
    WHERE id = old.topic_id;
END;

CREATE TRIGGER marks_added_watcher AFTER INSERT ON marks WHEN new.kind = 'view' BEGIN
  INSERT OR IGNORE INTO topic_watchers
    SELECT topic_id, new.user_id, new.at FROM topic_content WHERE content_id = new.target_id;
END;
CREATE TRIGGER marks_removed_watcher AFTER DELETE ON marks WHEN old.kind = 'view' BEGIN
  DELETE FROM topic_watchers WHERE user_id = old.user_id
    AND topic_id IN (SELECT topic_id FROM topic_content WHERE content_id = old.target_id);
END;

CREATE TRIGGER topic_content_added AFTER INSERT ON topic_content BEGIN
  UPDATE topic_content SET at = (SELECT published_at FROM content WHERE id = new.content_id)
    WHERE topic_id = new.topic_id AND content_id = new.content_id;
  INSERT OR IGNORE INTO topic_watchers
    SELECT new.topic_id, user_id, at FROM marks WHERE kind = 'view' AND target_id = new.content_id;
END;
CREATE TRIGGER content_published AFTER UPDATE OF published_at ON content BEGIN
  UPDATE topic_content SET at = new.published_at WHERE content_id = new.id;
END;

UPDATE topic_content SET at = (SELECT published_at FROM content WHERE id = content_id);
INSERT INTO topic_watchers
  SELECT t.topic_id, m.user_id, min(m.at) FROM topic_content t JOIN marks m ON m.kind = 'view' AND m.target_id = t.content_id
  GROUP BY t.topic_id, m.user_id;

-- Covering index for the newest posts of followed users.
CREATE INDEX content_a ON content(user_id, public, kind, published_at);
