CREATE TABLE departures(               -- accounts that have ended, as long as anything of theirs is still to go
  user_id INTEGER PRIMARY KEY REFERENCES users,
  keeps_content INT NOT NULL
);

-- What their buyers have told of themselves, which goes as soon as nobody needs it any more.
ALTER TABLE orders ADD COLUMN buyer_gone INT NOT NULL DEFAULT 0;
CREATE INDEX orders_buyer_gone ON orders(buyer_id) WHERE buyer_gone = 1;
