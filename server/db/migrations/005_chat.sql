CREATE TABLE chats(
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  kind TEXT NOT NULL CHECK(kind IN('user', 'group')),
  pair TEXT UNIQUE,                    -- 'lowId-highId' of a private chat
  name TEXT,
  avatar TEXT,
  intro TEXT,
  notice TEXT,
  owner_id INT,
  open INT NOT NULL DEFAULT 0,
  need_follow INT NOT NULL DEFAULT 0,
  content_id INT,
  created_at INT NOT NULL,
  closed_at INT
);

CREATE TABLE members(
  chat_id INT NOT NULL REFERENCES chats,
  user_id INT NOT NULL,
  role INT NOT NULL DEFAULT 2,         -- 0 owner, 1 administrator, 2 member
  mute INT NOT NULL DEFAULT 0,
  block INT NOT NULL DEFAULT 0,
  top_at INT,
  read_id INT NOT NULL DEFAULT 0,      -- last message read
  clear_id INT NOT NULL DEFAULT 0,     -- hidden up to this message: the member joined or cleared the history after it
  hidden INT NOT NULL DEFAULT 0,       -- hidden from the chat list until the next message
  joined_at INT NOT NULL,
  left_at INT,
  PRIMARY KEY(chat_id, user_id)
) WITHOUT ROWID;
CREATE INDEX members_u ON members(user_id, left_at);

CREATE TABLE messages(
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  chat_id INT NOT NULL REFERENCES chats,
  user_id INT NOT NULL,
  type INT NOT NULL,
  content TEXT NOT NULL DEFAULT '',
  media TEXT,
  ref_id INT,                          -- the group of an invitation
  quote_id INT,
  client_id TEXT,                      -- idempotency key of the sender
  created_at INT NOT NULL,
  recalled_at INT,
  UNIQUE(chat_id, user_id, client_id)
);
CREATE INDEX messages_i ON messages(chat_id, id);

CREATE TABLE cards(                    -- requests to exchange business cards
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  from_id INT NOT NULL,
  to_id INT NOT NULL,
  status INT NOT NULL DEFAULT 0,       -- 0 open, 1 exchanged, 2 declined
  created_at INT NOT NULL,
  handled_at INT,
  from_hid INT NOT NULL DEFAULT 0,
  to_hid INT NOT NULL DEFAULT 0
);
CREATE INDEX cards_f ON cards(from_id, to_id);
CREATE INDEX cards_t ON cards(to_id, from_id);
