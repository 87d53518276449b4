-- What was sent along, as a hash: sent again with a change, the first one stands.
ALTER TABLE answered ADD COLUMN sent TEXT;
