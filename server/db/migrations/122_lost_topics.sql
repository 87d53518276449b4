-- A topic that a text has lost by an edit may be spoken of nowhere else: `leftovers.ts` looks, and lets it go.
CREATE TRIGGER topic_content_lost AFTER DELETE ON topic_content WHEN EXISTS(SELECT 1 FROM topics WHERE id = old.topic_id)
BEGIN
  INSERT OR IGNORE INTO leftovers VALUES('topic', old.topic_id);
END;
INSERT OR IGNORE INTO leftovers
  SELECT 'topic', id FROM topics WHERE NOT EXISTS(SELECT 1 FROM topic_content WHERE topic_id = topics.id);
