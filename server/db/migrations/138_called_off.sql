-- 1: the unpaid order has expired. A late payment revives it while there are places.
ALTER TABLE orders ADD COLUMN expired INT NOT NULL DEFAULT 0;
UPDATE orders SET expired = 1 WHERE kind = 'product' AND status = 'cancelled' AND changed_at - created_at >= 86400000;

-- Heading of a notice, in the app's own words.
ALTER TABLE notices ADD COLUMN title TEXT;

-- Dates and place that guests know, while the event or tour is offline and being changed (JSON).
ALTER TABLE content ADD COLUMN told TEXT;
