-- When a late payment revived the expired order, which took its places again.
ALTER TABLE orders ADD COLUMN revived_at INT;
