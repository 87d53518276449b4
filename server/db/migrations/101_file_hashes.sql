ALTER TABLE files ADD COLUMN hash TEXT; -- SHA-256 of what was sent: the same file may come again, no other
