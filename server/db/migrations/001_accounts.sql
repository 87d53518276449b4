-- In all tables: times are epoch ms, money is fen, flags are 0 or 1,
-- media are file keys, several of them joined by ';', records and lists are JSON text.

CREATE TABLE users(
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  phone TEXT UNIQUE,
  password TEXT,                       -- scrypt hash; NULL: none set
  bound_email TEXT,                    -- confirmed by a code
  email TEXT,                          -- on the business card, free text
  username TEXT UNIQUE COLLATE NOCASE,
  nickname TEXT NOT NULL,
  avatar TEXT,
  cover TEXT,
  bio TEXT,
  gender INT NOT NULL DEFAULT 0,
  birthday TEXT,
  province TEXT,
  city TEXT,
  profession TEXT,
  industry TEXT,
  company TEXT,
  tags TEXT NOT NULL DEFAULT '[]',
  hidden TEXT NOT NULL DEFAULT '[]',   -- private fields: "city", "title", "industry", "expos", "trail"
  trail_cover TEXT,
  settings TEXT NOT NULL DEFAULT '{}',
  card TEXT NOT NULL DEFAULT '{}',
  lat REAL,
  lng REAL,
  located_at INT,
  seen_at INT,
  created_at INT NOT NULL,
  deleted_at INT
);

CREATE TABLE tokens(
  hash TEXT PRIMARY KEY,
  user_id INT NOT NULL REFERENCES users,
  created_at INT NOT NULL,
  expires_at INT NOT NULL
);
CREATE INDEX tokens_u ON tokens(user_id);

CREATE TABLE codes(                    -- SMS and e-mail codes, wrong guesses, failed logins, QR logins
  id INTEGER PRIMARY KEY,
  purpose TEXT NOT NULL,
  target TEXT NOT NULL,                -- phone number, e-mail address or hash of the QR token
  user_id INT,
  hash TEXT,
  ip TEXT,
  tries INT NOT NULL DEFAULT 0,
  created_at INT NOT NULL,
  expires_at INT NOT NULL,
  used_at INT
);
CREATE INDEX codes_i ON codes(target, purpose, created_at);
CREATE INDEX codes_a ON codes(ip, created_at);

CREATE TABLE files(
  key TEXT PRIMARY KEY,
  user_id INT NOT NULL,
  kind TEXT NOT NULL,                  -- image, video, audio, file
  name TEXT,
  size INT,
  mime TEXT,
  width INT,
  height INT,
  private INT NOT NULL DEFAULT 0,
  created_at INT NOT NULL
);

CREATE TABLE config(key TEXT PRIMARY KEY, value TEXT NOT NULL); -- keys: 'version', 'legal:service' …
