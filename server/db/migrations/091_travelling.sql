-- Who is still to travel, by tour: those who have come home are looked for every minute.
CREATE INDEX orders_travelling ON orders(content_id) WHERE kind = 'product' AND status = 'open';
