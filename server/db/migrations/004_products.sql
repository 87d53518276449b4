CREATE TABLE skus(
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  content_id INT NOT NULL REFERENCES content,
  name TEXT,
  item TEXT,
  price INT NOT NULL,
  stock INT NOT NULL,
  gone INT NOT NULL DEFAULT 0
);
CREATE INDEX skus_i ON skus(content_id);
