-- The comment that a notice repeats: the notice is deleted with it.
ALTER TABLE notices ADD COLUMN told_id INT REFERENCES comments;
CREATE INDEX notices_told ON notices(told_id) WHERE told_id IS NOT NULL;

CREATE TRIGGER comments_untold AFTER UPDATE OF deleted_at ON comments WHEN new.deleted_at IS NOT NULL BEGIN
  DELETE FROM notices WHERE told_id = new.id;
END;
