-- Full-text index of public content, by bigrams. `words` is an SQL function of the server (contentWords.ts).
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

-- Popular search words, with the exponential decay of topics (011_topics.sql).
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

-- Current and upcoming activities, with all columns that filter or sort their lists.
CREATE INDEX content_activities ON content(end_at, start_at, city, lat, lng) WHERE kind = 50 AND public = 1;
-- The latest posts of a city, and users with an avatar.
CREATE INDEX content_c ON content(city, published_at) WHERE public = 1 AND kind IN(1, 2, 31, 35);
CREATE INDEX users_a ON users(id) WHERE avatar IS NOT NULL AND deleted_at IS NULL;
