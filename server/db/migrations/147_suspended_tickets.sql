-- 1: void since its holder is suspended. Their restoration makes it valid again, unlike tickets that an organiser has voided.
ALTER TABLE orders ADD COLUMN suspended INT NOT NULL DEFAULT 0;
UPDATE orders SET suspended = 1 WHERE kind IN('signup', 'ticket') AND status = 'cancelled'
  AND buyer_id IN (SELECT id FROM users WHERE suspended IS NOT NULL);
