-- A search history that its user clears goes for good, and with it the words that nobody else has searched for.
CREATE TRIGGER search_words_unsaid AFTER UPDATE OF people ON search_words WHEN new.people <= 0 BEGIN
  DELETE FROM search_words WHERE word = new.word;
END;
DELETE FROM searches WHERE hidden = 1;
DELETE FROM search_words WHERE people <= 0;
ALTER TABLE searches DROP COLUMN hidden;
