-- Covering index for the latest posts, to pick those of followed users.
CREATE INDEX content_n ON content(public, published_at, kind, user_id);
DROP INDEX content_p;
DROP INDEX content_e;
