-- Finds expired sessions, which each login removes, without reading the valid ones.
CREATE INDEX tokens_e ON tokens(expires_at);
