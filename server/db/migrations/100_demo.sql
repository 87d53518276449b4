-- The demo data as it was written: what still looks the same moves along with the days. Elsewhere the table is empty,
-- and `config` has no key 'demo'.
CREATE TABLE demo(
  name TEXT NOT NULL,                  -- of the table
  id INT NOT NULL,
  row TEXT NOT NULL,
  PRIMARY KEY(name, id)
) WITHOUT ROWID;
INSERT INTO config SELECT 'demo', 'null' WHERE EXISTS(SELECT 1 FROM users); -- until now every database began with it
