-- Searches ignore the width of characters now, and find exhibitions, products and activities also by country, province
-- and year. Older entries of the two large indexes are renewed while the server runs, see searchIndexes.ts.
CREATE VIEW searched_content AS     -- what `content_words` contains, as parameters of the SQL function `words`
  SELECT c.id, c.kind, c.title, substr(c.body, 1, 20000) AS body, c.city, c.place, region.name AS region, above.name AS province,
    top.name AS country, strftime('%Y', c.start_at / 1000 + 28800, 'unixepoch') AS year
  FROM content c LEFT JOIN dics region ON region.id = c.region_id LEFT JOIN dics above ON above.id = region.parent_id
    LEFT JOIN dics top ON top.id = above.parent_id
  WHERE c.public = 1;

DROP TRIGGER content_added;
DROP TRIGGER content_reworded;
CREATE TRIGGER content_added AFTER INSERT ON content WHEN new.public = 1 BEGIN
  INSERT INTO content_words(rowid, words) SELECT id, words(kind, title, body, city, place, region, province, country, year)
    FROM searched_content WHERE id = new.id;
END;
CREATE TRIGGER content_reworded
AFTER UPDATE OF title, body, city, place, region_id, start_at, status, deleted_at ON content BEGIN
  DELETE FROM content_words WHERE rowid = new.id;
  INSERT INTO content_words(rowid, words) SELECT id, words(kind, title, body, city, place, region, province, country, year)
    FROM searched_content WHERE id = new.id;
END;

CREATE TABLE outdated_words(           -- full-text indexes whose entries up to this id have the format of an older version
  name TEXT PRIMARY KEY,
  up_to INT NOT NULL
) WITHOUT ROWID;
INSERT INTO outdated_words SELECT 'content_words', max(id) FROM content HAVING max(id);
INSERT INTO outdated_words SELECT 'message_words', max(id) FROM messages HAVING max(id);

-- The names of users and groups are short: this takes less than a second.
INSERT INTO user_names(user_names) VALUES('delete-all');
INSERT INTO user_names(rowid, pairs) SELECT id, pairs(nickname) FROM users WHERE deleted_at IS NULL;
INSERT INTO group_names(group_names) VALUES('delete-all');
INSERT INTO group_names(rowid, pairs)
  SELECT id, pairs(name) FROM chats WHERE kind = 'group' AND open = 1 AND closed_at IS NULL;
