ALTER TABLE orders ADD COLUMN moved INT NOT NULL DEFAULT 0; -- of a ticket: its activity has another time or place since
