-- Finds content and messages that still show a video, before its file is deleted.
CREATE INDEX content_films ON content(data ->> 'videos') WHERE kind = 35 AND deleted_at IS NULL;
CREATE INDEX messages_films ON messages(media) WHERE type = 8;
