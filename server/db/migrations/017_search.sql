-- What is published, by every two letters that follow each other (see 020_search.sql), so that a word is found in it.
-- `words` is the server's own function, in contentWords.ts.
CREATE VIRTUAL TABLE content_words USING fts5(
  words, content = '', contentless_delete = 1, prefix = 4, tokenize = "unicode61 categories 'L* M* N* P* S*'"
);
INSERT INTO content_words(rowid, words) SELECT id, words(kind, title, body) FROM content WHERE public = 1;

CREATE TRIGGER content_added AFTER INSERT ON content WHEN new.public = 1 BEGIN
  INSERT INTO content_words(rowid, words) VALUES(new.id, words(new.kind, new.title, new.body));
END;
CREATE TRIGGER content_reworded AFTER UPDATE OF title, body, status, deleted_at ON content BEGIN
  DELETE FROM content_words WHERE rowid = new.id;
  INSERT INTO content_words(rowid, words) SELECT new.id, words(new.kind, new.title, new.body) WHERE new.public = 1;
END;
CREATE TRIGGER content_gone AFTER DELETE ON content BEGIN
  DELETE FROM content_words WHERE rowid = old.id;
END;

-- What people search for. Like topics, words cool down by themselves: who searches now weighs twice as much as
-- somebody 15 days ago.
CREATE TABLE search_words(
  word TEXT PRIMARY KEY COLLATE NOCASE,
  people INT NOT NULL,
  heat REAL NOT NULL
) WITHOUT ROWID;
CREATE INDEX search_words_h ON search_words(heat);
CREATE INDEX searches_w ON searches(user_id, word);

CREATE TRIGGER searches_added AFTER INSERT ON searches BEGIN
  INSERT INTO search_words VALUES(new.word, 1, pow(2, (new.at - 1735689600000) / 1296000000.0))
    ON CONFLICT DO UPDATE SET people = people + 1, heat = heat + excluded.heat;
END;
CREATE TRIGGER searches_repeated AFTER UPDATE OF at ON searches BEGIN
  UPDATE search_words SET heat = heat + pow(2, (new.at - 1735689600000) / 1296000000.0)
    - pow(2, (old.at - 1735689600000) / 1296000000.0) WHERE word = new.word;
END;
CREATE TRIGGER searches_removed AFTER DELETE ON searches BEGIN
  UPDATE search_words SET people = people - 1, heat = heat - pow(2, (old.at - 1735689600000) / 1296000000.0)
    WHERE word = old.word;
END;
INSERT INTO search_words
  SELECT word, count(DISTINCT user_id), sum(pow(2, (at - 1735689600000) / 1296000000.0)) FROM searches
  WHERE true GROUP BY word COLLATE NOCASE;

-- The activities that are not over, with all that narrows or orders their lists.
CREATE INDEX content_activities ON content(end_at, start_at, city, lat, lng) WHERE kind = 50 AND public = 1;
-- The latest posts of a city, and who has a picture.
CREATE INDEX content_c ON content(city, published_at) WHERE public = 1 AND kind IN(1, 2, 31, 35);
CREATE INDEX users_a ON users(id) WHERE avatar IS NOT NULL AND deleted_at IS NULL;
