-- When a cancelled order had freed its places, if it was paid afterwards.
ALTER TABLE orders ADD COLUMN freed_at INT;
UPDATE orders SET freed_at = created_at WHERE revived_at IS NOT NULL;
