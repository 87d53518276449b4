-- Clearing a search history now deletes it, and the words that no other user has searched for.
CREATE TRIGGER search_words_unsaid AFTER UPDATE OF people ON search_words WHEN new.people <= 0 BEGIN
  DELETE FROM search_words WHERE word = new.word;
END;
DELETE FROM searches WHERE hidden = 1;
DELETE FROM search_words WHERE people <= 0;
ALTER TABLE searches DROP COLUMN hidden;

-- View histories are personal, and users can delete theirs. So the log for statistics stores no user, except for
-- matches.
UPDATE events SET user_id = NULL WHERE kind <> 'match' AND user_id IS NOT NULL;
