-- How the operator reaches merchants who have deleted their account: kept until their paid orders are settled.
CREATE TABLE closed_sellers(
  user_id INTEGER PRIMARY KEY REFERENCES users,
  phone TEXT,
  company TEXT,
  credit_code TEXT
);
CREATE TRIGGER orders_settled AFTER UPDATE OF status ON orders
  WHEN new.status NOT IN('open', 'refunding') AND EXISTS(SELECT 1 FROM closed_sellers WHERE user_id = new.seller_id) BEGIN
  DELETE FROM closed_sellers WHERE user_id = new.seller_id AND NOT EXISTS(SELECT 1 FROM orders
    WHERE seller_id = new.seller_id AND kind = 'product' AND status IN('open', 'refunding'));
END;
