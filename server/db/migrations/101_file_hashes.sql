ALTER TABLE files ADD COLUMN hash TEXT; -- SHA-256 of the upload: only the same file may be uploaded again under its key
