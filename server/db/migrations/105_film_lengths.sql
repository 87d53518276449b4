ALTER TABLE files ADD COLUMN seconds INT; -- how long a film runs, 0 where it doesn't say; NULL: nobody has looked yet
