-- Hash of the request body: if a repeated request differs, the first one still counts.
ALTER TABLE answered ADD COLUMN sent TEXT;
