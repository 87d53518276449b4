-- The latest posts with their authors, so that those of followed users are found without reading any.
CREATE INDEX content_n ON content(public, published_at, kind, user_id);
DROP INDEX content_p;
DROP INDEX content_e;
