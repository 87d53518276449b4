ALTER TABLE orders ADD COLUMN moved INT NOT NULL DEFAULT 0; -- 1: the ticket may be returned, since the activity was moved or its organiser left
