ALTER TABLE files ADD COLUMN seconds INT; -- length of a video; 0: unknown, NULL: not read yet
