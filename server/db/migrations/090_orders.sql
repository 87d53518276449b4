ALTER TABLE orders ADD COLUMN aftersale INT NOT NULL DEFAULT 0; -- listed among the seller's after-sales orders
ALTER TABLE orders ADD COLUMN refused_at INT;                   -- when the seller refused the latest refund request
UPDATE orders SET aftersale = 1 WHERE kind = 'product' AND status IN('refunding', 'refunded');
CREATE INDEX orders_aftersale ON orders(seller_id, id) WHERE aftersale = 1;
CREATE INDEX orders_unpaid ON orders(created_at) WHERE status = 'unpaid';
CREATE INDEX tours_ended ON content(end_at) WHERE kind = 11;

CREATE TABLE frames(                   -- outbox: WebSocket messages of admin commands, sent by the server
  id INTEGER PRIMARY KEY,
  user_id INT NOT NULL,
  frame TEXT NOT NULL
);
