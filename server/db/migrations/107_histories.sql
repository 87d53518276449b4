-- A search history that its user clears goes for good, and with it the words that nobody else has searched for.
CREATE TRIGGER search_words_unsaid AFTER UPDATE OF people ON search_words WHEN new.people <= 0 BEGIN
  DELETE FROM search_words WHERE word = new.word;
END;
DELETE FROM searches WHERE hidden = 1;
DELETE FROM search_words WHERE people <= 0;
ALTER TABLE searches DROP COLUMN hidden;

-- Who has looked at what is his own list, which he can delete. The figures count how often, never who: only matches
-- keep for whom they were.
UPDATE events SET user_id = NULL WHERE kind <> 'match' AND user_id IS NOT NULL;
