-- Search finds exhibitions, products and activities also by their kind, exhibitions and activities also by place.
DROP TRIGGER content_added;
DROP TRIGGER content_reworded;

CREATE TRIGGER content_added AFTER INSERT ON content WHEN new.public = 1 BEGIN
  INSERT INTO content_words(rowid, words)
    VALUES(new.id, words(new.kind, new.title, new.body, new.city, new.place));
END;
CREATE TRIGGER content_reworded AFTER UPDATE OF title, body, city, place, status, deleted_at ON content BEGIN
  DELETE FROM content_words WHERE rowid = new.id;
  INSERT INTO content_words(rowid, words)
    SELECT new.id, words(new.kind, new.title, new.body, new.city, new.place) WHERE new.public = 1;
END;

DELETE FROM content_words WHERE rowid IN (SELECT id FROM content WHERE kind IN(2, 11, 12, 50));
INSERT INTO content_words(rowid, words)
  SELECT id, words(kind, title, body, city, place) FROM content WHERE public = 1 AND kind IN(2, 11, 12, 50);
