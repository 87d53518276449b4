-- Open tour orders: every minute, a job looks for tours that are over.
CREATE INDEX orders_travelling ON orders(content_id) WHERE kind = 'product' AND status = 'open';
