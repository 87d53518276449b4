-- Known IP addresses of users: there, failed logins by strangers don't lock them out.
CREATE TABLE own_addresses(
  user_id INTEGER NOT NULL,
  ip TEXT NOT NULL,
  at INTEGER NOT NULL,
  PRIMARY KEY(user_id, ip)
) WITHOUT ROWID;
