-- The content that a notice leads to or a card passes on; `leftovers.ts` finds that of later ones. Indexes over a function of
-- the program did the same, but then no other tool can check or copy the file, and an older server can't write to it.
DROP INDEX IF EXISTS notices_about;
DROP INDEX IF EXISTS messages_cards;
ALTER TABLE notices ADD COLUMN about_id INT;  -- 0: none; NULL: nobody has looked yet
ALTER TABLE messages ADD COLUMN about_id INT; -- of cards alone
UPDATE notices SET about_id = ifnull(linked_id(link), 0);
UPDATE messages SET about_id = ifnull(linked_id(content), 0) WHERE type = 2;
CREATE INDEX notices_about ON notices(about_id);
CREATE INDEX messages_about ON messages(about_id) WHERE type = 2;
