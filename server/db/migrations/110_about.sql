-- The content that a notice links to or a share card shows; `leftovers.ts` sets it for new rows. It replaces indexes
-- over an SQL function, because of which other tools couldn't check or copy the database, nor older servers write to it.
DROP INDEX IF EXISTS notices_about;
DROP INDEX IF EXISTS messages_cards;
ALTER TABLE notices ADD COLUMN about_id INT;  -- 0: none; NULL: not determined yet
ALTER TABLE messages ADD COLUMN about_id INT; -- only for share cards
UPDATE notices SET about_id = ifnull(linked_id(link), 0);
UPDATE messages SET about_id = ifnull(linked_id(content), 0) WHERE type = 2;
CREATE INDEX notices_about ON notices(about_id);
CREATE INDEX messages_about ON messages(about_id) WHERE type = 2;
