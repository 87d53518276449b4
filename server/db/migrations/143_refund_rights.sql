-- Until when a refund can be requested, if that is later than the usual deadline: buyers were told so.
ALTER TABLE orders ADD COLUMN refund_until INT;
UPDATE orders SET refund_until = iif(kind = 'product'
    OR EXISTS(SELECT 1 FROM users WHERE id = seller_id AND (suspended IS NOT NULL OR deleted_at IS NOT NULL)),
    9e15, (SELECT ifnull(end_at, 9e15) FROM content WHERE id = content_id))
  WHERE moved = 1;
UPDATE orders SET refund_until = 9e15 WHERE kind IN('signup', 'ticket') AND status = 'open'
  AND EXISTS(SELECT 1 FROM content c WHERE c.id = content_id AND c.deleted_at < ifnull(c.end_at, 9e15));
UPDATE orders SET refund_until = 9e15 WHERE kind = 'product' AND (status = 'refunding' OR refused_at IS NOT NULL);
ALTER TABLE orders DROP COLUMN moved;

-- Activities that are offline now are cancelled if they are still offline at their start.
UPDATE content SET told = json_object('start_at', start_at, 'end_at', end_at, 'zone', zone, 'place', place,
    'address', address, 'lat', lat, 'lng', lng, 'offline_at', unixepoch() * 1000)
  WHERE kind = 50 AND public = 0 AND published_at IS NOT NULL AND deleted_at IS NULL AND sold > 0 AND told IS NULL;
CREATE INDEX content_told ON content(told ->> 'start_at') WHERE told IS NOT NULL;
