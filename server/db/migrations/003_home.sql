CREATE TABLE topics(
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  name TEXT NOT NULL UNIQUE COLLATE NOCASE,
  cover TEXT,
  info TEXT
);
CREATE TABLE topic_content(topic_id INT, content_id INT, PRIMARY KEY(topic_id, content_id)) WITHOUT ROWID;
CREATE INDEX topic_content_c ON topic_content(content_id);

CREATE TABLE searches(id INTEGER PRIMARY KEY, user_id INT, word TEXT NOT NULL, hidden INT NOT NULL DEFAULT 0, at INT NOT NULL);
CREATE INDEX searches_i ON searches(user_id, at);

CREATE TABLE orders(                   -- product order, booth or ticket booking, activity sign-up (one row per ticket)
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  no TEXT NOT NULL UNIQUE,             -- 15 random digits, which give access to a ticket
  client_id TEXT,                      -- only in old orders: the table `answered` replaced it
  kind TEXT NOT NULL CHECK(kind IN('product', 'booth', 'ticket', 'signup')),
  buyer_id INT NOT NULL,
  seller_id INT NOT NULL,
  content_id INT NOT NULL REFERENCES content,
  sku_id INT,
  title TEXT,
  sku_name TEXT,
  qty INT NOT NULL,
  unit INT NOT NULL DEFAULT 0,
  total INT NOT NULL DEFAULT 0,
  status TEXT NOT NULL CHECK(status IN('unpaid', 'open', 'used', 'done', 'cancelled', 'refunding', 'refunded')),
  people TEXT NOT NULL DEFAULT '[]',
  contact TEXT NOT NULL DEFAULT '{}',
  buyer_hid INT NOT NULL DEFAULT 0,
  seller_hid INT NOT NULL DEFAULT 0,
  created_at INT NOT NULL,
  changed_at INT,
  UNIQUE(buyer_id, kind, client_id)
);
CREATE INDEX orders_b ON orders(buyer_id, kind);
CREATE INDEX orders_s ON orders(seller_id, kind);
CREATE INDEX orders_c ON orders(content_id, kind);
