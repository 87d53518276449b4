-- Orders for visa services end some time after their payment.
CREATE INDEX orders_visas ON orders(ifnull(changed_at, created_at))
  WHERE kind = 'product' AND status = 'open' AND returns_at IS NULL;

-- Some time after an order has ended, the numbers of identity documents in it are masked.
ALTER TABLE orders ADD COLUMN masked INT NOT NULL DEFAULT 0;
CREATE INDEX orders_unmasked ON orders(id) WHERE masked = 0;
