-- When an edit removes a topic from a text, `leftovers.ts` deletes the topic if it is no longer used.
CREATE TRIGGER topic_content_lost AFTER DELETE ON topic_content WHEN EXISTS(SELECT 1 FROM topics WHERE id = old.topic_id)
BEGIN
  INSERT OR IGNORE INTO leftovers VALUES('topic', old.topic_id);
END;
INSERT OR IGNORE INTO leftovers
  SELECT 'topic', id FROM topics WHERE NOT EXISTS(SELECT 1 FROM topic_content WHERE topic_id = topics.id);
