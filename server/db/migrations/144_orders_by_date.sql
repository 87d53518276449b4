-- Lists of orders are sorted by date.
DROP INDEX orders_b;
DROP INDEX orders_s;
CREATE INDEX orders_b ON orders(buyer_id, kind, created_at);
CREATE INDEX orders_s ON orders(seller_id, kind, created_at);
