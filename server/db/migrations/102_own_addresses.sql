-- IP addresses from which users have logged in. There, failed attempts from elsewhere don't lock them out.
CREATE TABLE own_addresses(
  user_id INTEGER NOT NULL,
  ip TEXT NOT NULL,
  at INTEGER NOT NULL,
  PRIMARY KEY(user_id, ip)
) WITHOUT ROWID;
