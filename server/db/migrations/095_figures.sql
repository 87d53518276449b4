-- Daily totals per author and per content: a year's statistics read only a few rows per day. Days are in China's
-- time zone. A removed like, favourite or comment is subtracted from the day on which it was added.
CREATE TABLE user_days(
  user_id INT NOT NULL,
  day INT NOT NULL,                    -- days since 1970
  kind TEXT NOT NULL,                  -- view, home, share, follow, unfollow; like, collect; comment, danmu
  n INT NOT NULL,
  PRIMARY KEY(user_id, day, kind)
) WITHOUT ROWID;
CREATE TABLE content_days(
  content_id INT NOT NULL,
  kind TEXT NOT NULL,
  day INT NOT NULL,
  n INT NOT NULL,
  PRIMARY KEY(content_id, kind, day)
) WITHOUT ROWID;

-- All counted events. An insert into this view updates `user_days` and `content_days`.
CREATE VIEW counted AS
  SELECT kind, owner_id, content_id, at, 1 AS n FROM events WHERE kind IN('view', 'home', 'share', 'follow', 'unfollow')
  UNION ALL SELECT m.kind, c.user_id, c.id, m.at, 1 FROM marks m JOIN content c ON c.id = m.target_id
    WHERE m.kind IN('like', 'collect')
  UNION ALL SELECT r.kind, c.user_id, c.id, r.created_at, 1 FROM comments r JOIN content c ON c.id = r.content_id
    WHERE r.kind IN('comment', 'danmu') AND r.deleted_at IS NULL;

INSERT INTO user_days SELECT owner_id, day(at), kind, count(*) FROM counted WHERE owner_id IS NOT NULL GROUP BY 1, 2, 3;
INSERT INTO content_days
  SELECT content_id, kind, day(at), count(*) FROM counted WHERE content_id IS NOT NULL GROUP BY 1, 2, 3;

CREATE TRIGGER counted_added INSTEAD OF INSERT ON counted BEGIN
  INSERT INTO user_days SELECT new.owner_id, day(new.at), new.kind, new.n WHERE new.owner_id IS NOT NULL
    ON CONFLICT DO UPDATE SET n = n + excluded.n;
  INSERT INTO content_days SELECT new.content_id, new.kind, day(new.at), new.n WHERE new.content_id IS NOT NULL
    ON CONFLICT DO UPDATE SET n = n + excluded.n;
END;

CREATE TRIGGER events_counted AFTER INSERT ON events
WHEN new.kind IN('view', 'home', 'share', 'follow', 'unfollow') BEGIN
  INSERT INTO counted VALUES(new.kind, new.owner_id, new.content_id, new.at, 1);
END;
CREATE TRIGGER marks_counted AFTER INSERT ON marks WHEN new.kind IN('like', 'collect') BEGIN
  INSERT INTO counted SELECT new.kind, user_id, id, new.at, 1 FROM content WHERE id = new.target_id;
END;
CREATE TRIGGER marks_uncounted AFTER DELETE ON marks WHEN old.kind IN('like', 'collect') BEGIN
  INSERT INTO counted SELECT old.kind, user_id, id, old.at, -1 FROM content WHERE id = old.target_id;
END;
CREATE TRIGGER comments_counted AFTER INSERT ON comments
WHEN new.kind IN('comment', 'danmu') AND new.deleted_at IS NULL BEGIN
  INSERT INTO counted SELECT new.kind, user_id, id, new.created_at, 1 FROM content WHERE id = new.content_id;
END;
CREATE TRIGGER comments_uncounted AFTER UPDATE OF deleted_at ON comments
WHEN old.kind IN('comment', 'danmu') AND old.deleted_at IS NULL AND new.deleted_at IS NOT NULL BEGIN
  INSERT INTO counted SELECT old.kind, user_id, id, old.created_at, -1 FROM content WHERE id = old.content_id;
END;
