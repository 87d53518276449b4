-- An order keeps its own travel dates, since its tour may be offered again with others.
ALTER TABLE orders ADD COLUMN leaves_at INT;
ALTER TABLE orders ADD COLUMN returns_at INT;
ALTER TABLE orders ADD COLUMN travel TEXT;  -- the dates as text, as shown to the buyer

UPDATE orders SET (leaves_at, returns_at, travel) =
  (SELECT start_at, end_at, data ->> 'groupchuxingtime' FROM content WHERE id = orders.content_id)
WHERE kind = 'product';
CREATE TRIGGER orders_dated AFTER INSERT ON orders WHEN new.kind = 'product' BEGIN
  UPDATE orders SET (leaves_at, returns_at, travel) =
    (SELECT start_at, end_at, data ->> 'groupchuxingtime' FROM content WHERE id = new.content_id)
  WHERE id = new.id;
END;

-- Open tour orders by return date: every minute, a job looks for tours that are over.
DROP INDEX IF EXISTS orders_travelling;
DROP INDEX IF EXISTS tours_ended;
CREATE INDEX orders_travelling ON orders(returns_at) WHERE kind = 'product' AND status = 'open';
