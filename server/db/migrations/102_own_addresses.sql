-- The network addresses from which users have signed in: there, the wrong guesses of strangers don't count.
CREATE TABLE own_addresses(
  user_id INTEGER NOT NULL,
  ip TEXT NOT NULL,
  at INTEGER NOT NULL,
  PRIMARY KEY(user_id, ip)
) WITHOUT ROWID;
