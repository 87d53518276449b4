-- A ticket stays open when it is used: `used_at` has its latest check-in.
UPDATE orders SET used_at = ifnull(used_at, ifnull(changed_at, created_at)), status = 'open' WHERE status = 'used';
DROP TRIGGER orders_added;
DROP TRIGGER orders_changed;
CREATE TRIGGER orders_added AFTER INSERT ON orders WHEN new.status IN('open', 'done', 'refunding') BEGIN
  UPDATE content SET sold = sold + new.qty WHERE id = new.content_id;
END;
CREATE TRIGGER orders_changed AFTER UPDATE OF status ON orders BEGIN
  UPDATE content SET sold = sold + new.qty * (new.status IN('open', 'done', 'refunding'))
    - old.qty * (old.status IN('open', 'done', 'refunding')) WHERE id = new.content_id;
END;

-- Every order for a tour or visa service has an end: the last day, or half a year after the payment.
DROP TRIGGER orders_dated;
CREATE TRIGGER orders_dated AFTER INSERT ON orders WHEN new.kind = 'product' BEGIN
  UPDATE orders SET (leaves_at, returns_at, travel) =
    (SELECT start_at, coalesce(end_at, start_at, new.created_at + 15724800000), data ->> 'groupchuxingtime'
      FROM content WHERE id = new.content_id)
  WHERE id = new.id;
END;
UPDATE orders SET returns_at = ifnull(leaves_at, ifnull(changed_at, created_at) + iif(status = 'done', -86400000, 15724800000))
  WHERE kind = 'product' AND returns_at IS NULL;
DROP INDEX orders_visas;

-- The first departure of both, if the tour got other dates before it left.
ALTER TABLE orders ADD COLUMN first_departure INT NOT NULL DEFAULT 0;
UPDATE orders SET first_departure = min(leaves_at, c.start_at), returns_at = max(returns_at, ifnull(c.end_at, 0)) FROM content c
  WHERE c.id = content_id AND orders.kind = 'product' AND orders.status IN('unpaid', 'open', 'refunding')
    AND refund_until IS NOT NULL AND leaves_at <> c.start_at AND leaves_at > unixepoch() * 1000 - 86400000;
-- 1: the requested refund can't be refused.
ALTER TABLE orders ADD COLUMN owed INT NOT NULL DEFAULT 0;
UPDATE orders SET owed = 1 FROM content c
  WHERE c.id = content_id AND orders.kind = 'product' AND orders.status = 'refunding' AND c.deleted_at < returns_at + 86400000;

-- Rights that were given without an end last until the end of the order, or for another week.
UPDATE orders SET refund_until = max(unixepoch() * 1000 + 604800000, (SELECT
    iif(orders.kind = 'product', max(returns_at, ifnull(end_at, 0)) + 86400000, ifnull(end_at, 0)) FROM content WHERE id = content_id))
  WHERE refund_until >= 9e15 OR kind = 'product' AND status = 'done' AND waiting > 0 AND refused_at IS NULL;
-- Buyers of deleted visa services were told that they are cancelled.
UPDATE orders SET refund_until = 9e15 WHERE kind = 'product' AND status = 'open'
  AND content_id IN (SELECT id FROM content WHERE kind = 12 AND deleted_at IS NOT NULL);

-- Tickets of blocked guests can be valid again. For paid ones, their organisers were already asked to return the money.
UPDATE orders SET status = 'refunded' WHERE kind IN('signup', 'ticket') AND status = 'cancelled' AND suspended = 0 AND total > 0
  AND EXISTS(SELECT 1 FROM users WHERE id = buyer_id AND deleted_at IS NULL);
ALTER TABLE orders DROP COLUMN suspended;

-- How a merchant who has left can be reached is kept until half a year after the end of the last order.
DROP TRIGGER orders_settled;
ALTER TABLE closed_sellers ADD COLUMN until INT NOT NULL DEFAULT 0;
UPDATE closed_sellers SET until = 15724800000 + max(unixepoch() * 1000, ifnull((SELECT max(returns_at) FROM orders
  WHERE seller_id = user_id AND kind = 'product'), 0));

-- Activities aren't cancelled any more because they are offline at their start.
DROP INDEX content_told;
