-- Logins that have run out are removed at the next one, without reading those that hold.
CREATE INDEX tokens_e ON tokens(expires_at);
