-- People of the order who have no regular seat yet: they are on the tour's waiting list.
ALTER TABLE orders ADD COLUMN waiting INT NOT NULL DEFAULT 0;
UPDATE orders SET waiting = listed.waiting FROM (
  SELECT id, max(0, min(qty, taken - seats)) AS waiting FROM (
    SELECT o.id, o.qty, CAST(c.data ->> 'maxnum' AS INT) AS seats,
      sum(o.qty) OVER (PARTITION BY o.content_id ORDER BY o.id) AS taken
    FROM orders o JOIN content c ON c.id = o.content_id
    WHERE o.kind = 'product' AND c.kind = 11 AND o.leaves_at IS c.start_at AND o.status NOT IN('cancelled', 'refunded'))
  WHERE seats > 0) listed WHERE orders.id = listed.id AND listed.waiting > 0;

-- Documents that a visa service required when it was ordered (JSON).
ALTER TABLE orders ADD COLUMN documents TEXT;
UPDATE orders SET documents = (SELECT data -> 'files' FROM content WHERE id = content_id AND kind = 12) WHERE kind = 'product';
