-- The migration 132 made nearly every demo user watch every topic, since they have viewed most posts. The demo topics 1 to
-- 24 get fewer viewers again, the first ones the most, as in a new database: topic 1 has about 99, and topic 24 about 7.
CREATE TABLE crowded AS SELECT id FROM topics
  WHERE id <= 24 AND watchers > 106 - 4 * id AND EXISTS(SELECT 1 FROM config WHERE key = 'demo');
DELETE FROM topic_watchers WHERE topic_id IN crowded
  AND user_id BETWEEN 9 AND 108 AND (user_id * 37 + topic_id * 13) % 100 >= 101 - 4 * topic_id;
DROP TABLE crowded;
