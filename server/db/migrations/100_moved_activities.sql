-- 1: refundable at short notice, since the activity was moved or its organiser has deleted their account.
ALTER TABLE orders ADD COLUMN moved INT NOT NULL DEFAULT 0;
