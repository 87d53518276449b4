CREATE TABLE departures(               -- deleted accounts whose data isn't completely removed yet
  user_id INTEGER PRIMARY KEY REFERENCES users,
  keeps_content INT NOT NULL
);

-- 1: the buyer's account is deleted, and their personal data is removed once the order is over.
ALTER TABLE orders ADD COLUMN buyer_gone INT NOT NULL DEFAULT 0;
CREATE INDEX orders_buyer_gone ON orders(buyer_id) WHERE buyer_gone = 1;
