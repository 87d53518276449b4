-- Denormalised counters, updated by the triggers below in the same transaction. Code writes marks, comments, events
-- and orders, but never a counter.

ALTER TABLE content ADD COLUMN likes INT NOT NULL DEFAULT 0;
ALTER TABLE content ADD COLUMN collects INT NOT NULL DEFAULT 0;
ALTER TABLE content ADD COLUMN visits INT NOT NULL DEFAULT 0;   -- users who marked an exhibition as visited
ALTER TABLE content ADD COLUMN views INT NOT NULL DEFAULT 0;    -- distinct users
ALTER TABLE content ADD COLUMN shares INT NOT NULL DEFAULT 0;
ALTER TABLE content ADD COLUMN comments INT NOT NULL DEFAULT 0; -- without replies
ALTER TABLE content ADD COLUMN answers INT NOT NULL DEFAULT 0;
ALTER TABLE content ADD COLUMN reviews INT NOT NULL DEFAULT 0;
ALTER TABLE content ADD COLUMN stars INT NOT NULL DEFAULT 0;    -- sum of the reviews' scores
ALTER TABLE content ADD COLUMN sold INT NOT NULL DEFAULT 0;     -- quantity in valid orders
ALTER TABLE comments ADD COLUMN likes INT NOT NULL DEFAULT 0;
ALTER TABLE users ADD COLUMN fans INT NOT NULL DEFAULT 0;
ALTER TABLE users ADD COLUMN follows INT NOT NULL DEFAULT 0;

UPDATE content SET
  likes = (SELECT count(*) FROM marks WHERE kind = 'like' AND target_id = content.id),
  collects = (SELECT count(*) FROM marks WHERE kind = 'collect' AND target_id = content.id),
  visits = (SELECT count(*) FROM marks WHERE kind = 'go' AND target_id = content.id),
  views = (SELECT count(*) FROM marks WHERE kind = 'view' AND target_id = content.id),
  shares = (SELECT count(*) FROM events WHERE kind = 'share' AND content_id = content.id),
  comments = (SELECT count(*) FROM comments c
    WHERE c.content_id = content.id AND c.kind = 'comment' AND c.parent_id = 0 AND c.deleted_at IS NULL),
  answers = (SELECT count(*) FROM comments c
    WHERE c.content_id = content.id AND c.kind = 'comment' AND c.parent_id > 0 AND c.deleted_at IS NULL),
  reviews = (SELECT count(*) FROM comments c
    WHERE c.content_id = content.id AND c.kind = 'review' AND c.deleted_at IS NULL),
  stars = (SELECT ifnull(sum(c.score), 0) FROM comments c
    WHERE c.content_id = content.id AND c.kind = 'review' AND c.deleted_at IS NULL),
  sold = (SELECT ifnull(sum(qty), 0) FROM orders
    WHERE content_id = content.id AND status IN('open', 'used', 'done', 'refunding'));
UPDATE comments SET likes = (SELECT count(*) FROM marks WHERE kind = 'clike' AND target_id = comments.id);
UPDATE users SET
  fans = (SELECT count(*) FROM marks WHERE kind = 'follow' AND target_id = users.id),
  follows = (SELECT count(*) FROM marks WHERE kind = 'follow' AND user_id = users.id);

CREATE TRIGGER marks_added_content AFTER INSERT ON marks WHEN new.kind IN('like', 'collect', 'go', 'view') BEGIN
  UPDATE content SET likes = likes + (new.kind = 'like'), collects = collects + (new.kind = 'collect'),
    visits = visits + (new.kind = 'go'), views = views + (new.kind = 'view') WHERE id = new.target_id;
END;
CREATE TRIGGER marks_removed_content AFTER DELETE ON marks WHEN old.kind IN('like', 'collect', 'go', 'view') BEGIN
  UPDATE content SET likes = likes - (old.kind = 'like'), collects = collects - (old.kind = 'collect'),
    visits = visits - (old.kind = 'go'), views = views - (old.kind = 'view') WHERE id = old.target_id;
END;

CREATE TRIGGER marks_added_comment AFTER INSERT ON marks WHEN new.kind = 'clike' BEGIN
  UPDATE comments SET likes = likes + 1 WHERE id = new.target_id;
END;
CREATE TRIGGER marks_removed_comment AFTER DELETE ON marks WHEN old.kind = 'clike' BEGIN
  UPDATE comments SET likes = likes - 1 WHERE id = old.target_id;
END;

CREATE TRIGGER marks_added_follow AFTER INSERT ON marks WHEN new.kind = 'follow' BEGIN
  UPDATE users SET fans = fans + 1 WHERE id = new.target_id;
  UPDATE users SET follows = follows + 1 WHERE id = new.user_id;
END;
CREATE TRIGGER marks_removed_follow AFTER DELETE ON marks WHEN old.kind = 'follow' BEGIN
  UPDATE users SET fans = fans - 1 WHERE id = old.target_id;
  UPDATE users SET follows = follows - 1 WHERE id = old.user_id;
END;

CREATE TRIGGER comments_added AFTER INSERT ON comments WHEN new.deleted_at IS NULL BEGIN
  UPDATE content SET comments = comments + (new.kind = 'comment' AND new.parent_id = 0),
    answers = answers + (new.kind = 'comment' AND new.parent_id > 0),
    reviews = reviews + (new.kind = 'review'),
    stars = stars + CASE new.kind WHEN 'review' THEN ifnull(new.score, 0) ELSE 0 END WHERE id = new.content_id;
END;
CREATE TRIGGER comments_removed AFTER UPDATE OF deleted_at ON comments
WHEN old.deleted_at IS NULL AND new.deleted_at IS NOT NULL BEGIN
  UPDATE content SET comments = comments - (old.kind = 'comment' AND old.parent_id = 0),
    answers = answers - (old.kind = 'comment' AND old.parent_id > 0),
    reviews = reviews - (old.kind = 'review'),
    stars = stars - CASE old.kind WHEN 'review' THEN ifnull(old.score, 0) ELSE 0 END WHERE id = old.content_id;
END;

CREATE TRIGGER events_added AFTER INSERT ON events WHEN new.kind = 'share' BEGIN
  UPDATE content SET shares = shares + 1 WHERE id = new.content_id;
END;

CREATE TRIGGER orders_added AFTER INSERT ON orders WHEN new.status IN('open', 'used', 'done', 'refunding') BEGIN
  UPDATE content SET sold = sold + new.qty WHERE id = new.content_id;
END;
CREATE TRIGGER orders_changed AFTER UPDATE OF status ON orders BEGIN
  UPDATE content SET sold = sold + new.qty * (new.status IN('open', 'used', 'done', 'refunding'))
    - old.qty * (old.status IN('open', 'used', 'done', 'refunding')) WHERE id = new.content_id;
END;

CREATE INDEX comments_u ON comments(user_id, content_id);
CREATE INDEX files_u ON files(user_id);
CREATE INDEX stickers_u ON stickers(user_id);

CREATE TABLE answered(                 -- idempotency: replies to writes with a `clientId`
  user_id INT NOT NULL,
  request TEXT NOT NULL,
  answer TEXT,
  at INT NOT NULL,
  PRIMARY KEY(user_id, request)
) WITHOUT ROWID;
CREATE INDEX answered_t ON answered(at);
