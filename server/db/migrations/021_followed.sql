-- The latest posts with their authors: finds those of followed users without reading the posts.
CREATE INDEX content_n ON content(public, published_at, kind, user_id);
DROP INDEX content_p;
DROP INDEX content_e;
