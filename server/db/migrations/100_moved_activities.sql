ALTER TABLE orders ADD COLUMN moved INT NOT NULL DEFAULT 0; -- 1: refundable at short notice, since the activity was moved or its organiser left
