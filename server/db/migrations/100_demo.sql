-- Snapshot of the demo data: rows that still match it are moved to the current date (shiftDates.ts). On a server
-- without demo data, the table is empty and `config` has no key 'demo'.
CREATE TABLE demo(
  name TEXT NOT NULL,                  -- name of the table
  id INT NOT NULL,
  row TEXT NOT NULL,
  PRIMARY KEY(name, id)
) WITHOUT ROWID;
INSERT INTO config SELECT 'demo', 'null' WHERE EXISTS(SELECT 1 FROM users); -- until now, every database had demo data
