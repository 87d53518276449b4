-- The schema that all migrations together make, for reading; schema.test.ts writes it.
-- After a new migration: npx vitest run server/db/schema.test.ts -u

CREATE TABLE answered(                 -- idempotency: replies to writes with a `clientId`
  user_id INT NOT NULL,
  request TEXT NOT NULL,
  answer TEXT,
  at INT NOT NULL,
  sent TEXT,
  PRIMARY KEY(user_id, request)
) WITHOUT ROWID;
CREATE INDEX answered_t ON answered(at);

CREATE TABLE applications(
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  user_id INT NOT NULL,
  kind TEXT NOT NULL CHECK(kind IN('gr', 'qy', 'js')), -- person, enterprise, role
  status INT NOT NULL DEFAULT 1,       -- 1 in review, 2 verified, 3 rejected
  reason TEXT,
  data TEXT NOT NULL,
  created_at INT NOT NULL,
  decided_at INT
);
CREATE INDEX applications_i ON applications(user_id, kind);

CREATE VIEW blocks AS
  SELECT user_id, target_id FROM marks WHERE kind = 'block'
  UNION ALL SELECT target_id, user_id FROM marks WHERE kind = 'block' AND closed_id IS NOT NULL;

CREATE TABLE cards(                    -- requests to exchange business cards
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  from_id INT NOT NULL,
  to_id INT NOT NULL,
  status INT NOT NULL DEFAULT 0,       -- 0 open, 1 exchanged, 2 declined
  created_at INT NOT NULL,
  handled_at INT,
  from_hid INT NOT NULL DEFAULT 0,
  to_hid INT NOT NULL DEFAULT 0,
  from_hid_exchange INT NOT NULL DEFAULT 0,
  to_hid_exchange INT NOT NULL DEFAULT 0
);
CREATE INDEX cards_exchanged ON cards(handled_at) WHERE status = 1;
CREATE INDEX cards_f ON cards(from_id, to_id);
CREATE INDEX cards_t ON cards(to_id, from_id);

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
CREATE INDEX chats_avatar ON chats(avatar) WHERE avatar IS NOT NULL;
CREATE INDEX chats_content ON chats(content_id) WHERE content_id IS NOT NULL;
CREATE TRIGGER groups_added AFTER INSERT ON chats WHEN new.kind = 'group' AND new.open = 1 BEGIN
  INSERT INTO group_names(rowid, pairs) VALUES(new.id, pairs(new.name));
END;
CREATE TRIGGER groups_renamed AFTER UPDATE OF name, open, closed_at ON chats WHEN new.kind = 'group' BEGIN
  DELETE FROM group_names WHERE rowid = new.id;
  INSERT INTO group_names(rowid, pairs)
    SELECT new.id, pairs(new.name) WHERE new.open = 1 AND new.closed_at IS NULL;
END;

CREATE TABLE cleared_views(viewer TEXT PRIMARY KEY, at INT NOT NULL) WITHOUT ROWID;

CREATE TABLE closed_numbers(
  user_id INTEGER PRIMARY KEY REFERENCES users,
  hash TEXT NOT NULL,
  suspended TEXT,
  suspended_at INT
);
CREATE INDEX closed_numbers_h ON closed_numbers(hash);

CREATE TABLE closed_sellers(
  user_id INTEGER PRIMARY KEY REFERENCES users,
  phone TEXT,
  company TEXT,
  credit_code TEXT,
  until INT NOT NULL DEFAULT 0
);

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
CREATE INDEX codes_a ON codes(ip, created_at);
CREATE INDEX codes_i ON codes(target, purpose, created_at);

CREATE TABLE comments(                 -- comment, review (score, order_id) or danmaku (second)
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  kind TEXT NOT NULL CHECK(kind IN('comment', 'review', 'danmu')),
  content_id INT NOT NULL REFERENCES content,
  user_id INT NOT NULL,
  parent_id INT NOT NULL DEFAULT 0,
  reply_to INT,
  body TEXT NOT NULL,
  imgs TEXT NOT NULL DEFAULT '',
  city TEXT,
  score INT,
  order_id INT UNIQUE,
  second REAL,
  created_at INT NOT NULL,
  deleted_at INT,
  likes INT NOT NULL DEFAULT 0,
  hidden INT NOT NULL DEFAULT 0
);
CREATE INDEX comments_i ON comments(content_id, kind, parent_id, created_at);
CREATE INDEX comments_u ON comments(user_id, content_id);
CREATE TRIGGER comment_files_added AFTER INSERT ON comments WHEN new.imgs <> '' BEGIN
  INSERT OR IGNORE INTO shown_files SELECT value, 'comment', new.id FROM json_each(file_keys(new.imgs));
END;
CREATE TRIGGER comments_added AFTER INSERT ON comments WHEN new.deleted_at IS NULL BEGIN
  UPDATE content SET comments = comments + (new.kind = 'comment' AND new.parent_id = 0),
    answers = answers + (new.kind = 'comment' AND new.parent_id > 0),
    reviews = reviews + (new.kind = 'review'),
    stars = stars + CASE new.kind WHEN 'review' THEN ifnull(new.score, 0) ELSE 0 END WHERE id = new.content_id;
END;
CREATE TRIGGER comments_counted AFTER INSERT ON comments
WHEN new.kind IN('comment', 'danmu') AND new.deleted_at IS NULL BEGIN
  INSERT INTO counted SELECT new.kind, user_id, id, new.created_at, 1 FROM content WHERE id = new.content_id;
END;
CREATE TRIGGER comments_erased AFTER UPDATE OF deleted_at ON comments WHEN new.deleted_at IS NOT NULL BEGIN
  INSERT OR IGNORE INTO leftovers VALUES('comment', new.id);
  UPDATE comments SET body = '', imgs = '', city = NULL WHERE id = new.id;
END;
CREATE TRIGGER comments_shown AFTER UPDATE OF deleted_at, hidden ON comments
WHEN (old.deleted_at IS NULL AND old.hidden = 0) <> (new.deleted_at IS NULL AND new.hidden = 0) BEGIN
  UPDATE content SET comments = comments + change * (old.kind = 'comment' AND old.parent_id = 0),
    answers = answers + change * (old.kind = 'comment' AND old.parent_id > 0),
    reviews = reviews + change * (old.kind = 'review'),
    stars = stars + change * CASE old.kind WHEN 'review' THEN ifnull(old.score, 0) ELSE 0 END
    FROM (SELECT iif(new.deleted_at IS NULL AND new.hidden = 0, 1, -1) AS change) WHERE id = old.content_id;
END;
CREATE TRIGGER comments_uncounted AFTER UPDATE OF deleted_at ON comments
WHEN old.kind IN('comment', 'danmu') AND old.deleted_at IS NULL AND new.deleted_at IS NOT NULL BEGIN
  INSERT INTO counted SELECT old.kind, user_id, id, old.created_at, -1 FROM content WHERE id = old.content_id;
END;
CREATE TRIGGER comments_untold AFTER UPDATE OF deleted_at ON comments WHEN new.deleted_at IS NOT NULL BEGIN
  DELETE FROM notices WHERE told_id = new.id;
END;

CREATE TABLE config(key TEXT PRIMARY KEY, value TEXT NOT NULL);

CREATE TABLE content(                  -- content of all kinds shares one id space
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  kind INT NOT NULL CHECK(kind IN(1, 2, 11, 12, 31, 35, 50)),
                                       -- question, exhibition, group tour, visa, picture post, video, activity
  user_id INT NOT NULL REFERENCES users,
  status INT NOT NULL,                 -- posts and exhibitions: 0 draft, 5 public, 6 offline;
                                       -- activities: 0 draft, 1 public, 2 offline;
                                       -- products: 0 draft, 1 in review, 2 public, 3 rejected, 4 offline, 5 offline and in review
  remark TEXT,                         -- reason for the rejection
  title TEXT NOT NULL DEFAULT '',
  body TEXT NOT NULL DEFAULT '',
  imgs TEXT NOT NULL DEFAULT '',
  power INT NOT NULL DEFAULT 0,        -- audience: 0 all, 1 friends, 2 the author, 3 power_ids, 4 all but power_ids
  power_ids TEXT NOT NULL DEFAULT '[]',
  who_comment INT NOT NULL DEFAULT 0,
  who_share INT NOT NULL DEFAULT 0,
  download INT NOT NULL DEFAULT 1,
  city TEXT,
  place TEXT,
  address TEXT,
  lat REAL,
  lng REAL,
  start_at INT,
  end_at INT,
  cat_id INT REFERENCES dics,
  region_id INT REFERENCES dics,
  link_id INT REFERENCES content,
  price INT,
  data TEXT NOT NULL DEFAULT '{}' CHECK(json_valid(data)), -- fields that only some kinds have, named as in the API
  client_id TEXT,                      -- id of the latest save, see the table `saves`
  top_at INT,
  created_at INT NOT NULL,
  published_at INT,
  deleted_at INT,
  public INT GENERATED ALWAYS AS (
    deleted_at IS NULL AND status = CASE WHEN kind IN(11, 12) THEN 2 WHEN kind = 50 THEN 1 ELSE 5 END
  ) STORED,
  likes INT NOT NULL DEFAULT 0,
  collects INT NOT NULL DEFAULT 0,
  visits INT NOT NULL DEFAULT 0,
  views INT NOT NULL DEFAULT 0,
  shares INT NOT NULL DEFAULT 0,
  comments INT NOT NULL DEFAULT 0,
  answers INT NOT NULL DEFAULT 0,
  reviews INT NOT NULL DEFAULT 0,
  stars INT NOT NULL DEFAULT 0,
  sold INT NOT NULL DEFAULT 0,
  zone TEXT,
  told TEXT,
  UNIQUE(user_id, client_id)
);
CREATE INDEX activities_ahead ON content(end_at, start_at, city, lat, lng, cat_id, collects, data ->> 'tags', user_id, zone)
  WHERE kind = 50 AND public = 1;
CREATE INDEX content_a ON content(user_id, public, kind, published_at);
CREATE INDEX content_ahead ON content(end_at, start_at, collects, region_id, cat_id, city, lat, lng, power, zone)
  WHERE kind = 2 AND public = 1;
CREATE INDEX content_c ON content(city, published_at) WHERE public = 1 AND kind IN(1, 2, 31, 35);
CREATE INDEX content_i ON content(public, kind, published_at);
CREATE INDEX content_n ON content(public, published_at, kind, user_id);
CREATE INDEX content_places ON content(lat, lng, place, address, city, power)
  WHERE public = 1 AND kind IN(2, 50) AND place <> '';
CREATE INDEX content_t ON content(kind, start_at);
CREATE INDEX content_u ON content(user_id, kind, status);
CREATE INDEX products_newest ON content(public, kind, published_at, id, start_at) WHERE kind IN(11, 12);
CREATE INDEX products_sold ON content(public, sold DESC, id, kind, start_at) WHERE kind IN(11, 12);
CREATE TRIGGER content_added AFTER INSERT ON content WHEN new.public = 1 BEGIN
  INSERT INTO content_words(rowid, words) SELECT id, words(kind, title, body, city, place, region, province, country, year)
    FROM searched_content WHERE id = new.id;
END;
CREATE TRIGGER content_begun AFTER INSERT ON content BEGIN
  UPDATE content SET client_id = ifnull(client_id, lower(hex(randomblob(16)))) WHERE id = new.id;
END;
CREATE TRIGGER content_edit_ends AFTER UPDATE OF status, deleted_at ON content WHEN new.public = 0 BEGIN
  DELETE FROM edits WHERE content_id = new.id;
END;
CREATE TRIGGER content_erased AFTER UPDATE OF deleted_at ON content WHEN new.deleted_at IS NOT NULL BEGIN
  INSERT OR IGNORE INTO leftovers VALUES('content', new.id);
  UPDATE content SET body = '', data = '{}', remark = NULL, power_ids = '[]', city = NULL, lat = NULL, lng = NULL,
    region_id = NULL, link_id = NULL, title = iif(is_ordered, title, ''), imgs = iif(is_ordered, imgs, ''),
    place = iif(is_ordered, place, NULL), address = iif(is_ordered, address, NULL)
    FROM (SELECT EXISTS(SELECT 1 FROM orders WHERE content_id = new.id) AS is_ordered) WHERE id = new.id;
END;
CREATE TRIGGER content_files_added AFTER INSERT ON content BEGIN
  INSERT OR IGNORE INTO shown_files
    SELECT value, 'content', new.id FROM json_each(file_keys(new.imgs || ' ' || new.body || ' ' || new.data));
END;
CREATE TRIGGER content_files_changed AFTER UPDATE OF imgs, body, data ON content BEGIN
  INSERT OR IGNORE INTO shown_files
    SELECT value, 'content', new.id FROM json_each(file_keys(new.imgs || ' ' || new.body || ' ' || new.data));
END;
CREATE TRIGGER content_gone AFTER DELETE ON content BEGIN
  DELETE FROM content_words WHERE rowid = old.id;
END;
CREATE TRIGGER content_moved AFTER UPDATE OF status ON content WHEN new.status <> old.status BEGIN
  UPDATE content SET client_id = lower(hex(randomblob(16))) WHERE id = new.id;
END;
CREATE TRIGGER content_named AFTER UPDATE OF client_id ON content BEGIN
  INSERT OR IGNORE INTO saves(user_id, name, content_id) VALUES(new.user_id, new.client_id, new.id);
END;
CREATE TRIGGER content_published AFTER UPDATE OF published_at ON content BEGIN
  UPDATE topic_content SET at = new.published_at WHERE content_id = new.id;
END;
CREATE TRIGGER content_reworded
AFTER UPDATE OF title, body, city, place, region_id, start_at, status, deleted_at ON content BEGIN
  DELETE FROM content_words WHERE rowid = new.id;
  INSERT INTO content_words(rowid, words) SELECT id, words(kind, title, body, city, place, region, province, country, year)
    FROM searched_content WHERE id = new.id;
END;

CREATE TABLE content_days(
  content_id INT NOT NULL,
  kind TEXT NOT NULL,
  day INT NOT NULL,
  n INT NOT NULL,
  PRIMARY KEY(content_id, kind, day)
) WITHOUT ROWID;

CREATE VIRTUAL TABLE content_words USING fts5(
  words, content = '', contentless_delete = 1, prefix = 4, tokenize = "unicode61 categories 'L* M* N* P* S*'"
);

CREATE VIEW counted AS
  SELECT kind, owner_id, content_id, at, 1 AS n FROM events WHERE kind IN('view', 'home', 'share', 'follow', 'unfollow')
  UNION ALL SELECT m.kind, c.user_id, c.id, m.at, 1 FROM marks m JOIN content c ON c.id = m.target_id
    WHERE m.kind IN('like', 'collect')
  UNION ALL SELECT r.kind, c.user_id, c.id, r.created_at, 1 FROM comments r JOIN content c ON c.id = r.content_id
    WHERE r.kind IN('comment', 'danmu') AND r.deleted_at IS NULL;
CREATE TRIGGER counted_added INSTEAD OF INSERT ON counted BEGIN
  INSERT INTO user_days SELECT new.owner_id, day(new.at), new.kind, new.n WHERE new.owner_id IS NOT NULL
    ON CONFLICT DO UPDATE SET n = n + excluded.n;
  INSERT INTO content_days SELECT new.content_id, new.kind, day(new.at), new.n WHERE new.content_id IS NOT NULL
    ON CONFLICT DO UPDATE SET n = n + excluded.n;
END;

CREATE TABLE demo(
  name TEXT NOT NULL,                  -- name of the table
  id INT NOT NULL,
  row TEXT NOT NULL,
  PRIMARY KEY(name, id)
) WITHOUT ROWID;

CREATE TABLE departures(               -- deleted accounts whose data isn't completely removed yet
  user_id INTEGER PRIMARY KEY REFERENCES users,
  keeps_content INT NOT NULL
);

CREATE TABLE dics(                     -- all trees and lists of choices: 2 exhibition categories, 3 regions,
  id INTEGER PRIMARY KEY,              -- 6 professions, 7 industries, 8 activity types with their tags
  type INT NOT NULL,
  parent_id INT NOT NULL DEFAULT 0,
  name TEXT NOT NULL,
  ename TEXT,
  icon TEXT,
  initial TEXT,
  alias TEXT,
  lat REAL,
  lng REAL,
  sort INT NOT NULL DEFAULT 0,
  added_by INT
);
CREATE INDEX dics_i ON dics(type, parent_id, sort);
CREATE INDEX dics_icon ON dics(icon) WHERE icon IS NOT NULL;

CREATE TABLE edits(                    -- unpublished changes to public posts; others still see the published version
  content_id INTEGER PRIMARY KEY REFERENCES content,
  user_id INT NOT NULL,
  row TEXT NOT NULL CHECK(json_valid(row)), -- changed columns of `content`
  at INT NOT NULL
);
CREATE INDEX edits_u ON edits(user_id, at);
CREATE TRIGGER edit_files_added AFTER INSERT ON edits BEGIN
  INSERT OR IGNORE INTO shown_files SELECT value, 'edit', new.content_id FROM json_each(file_keys(new.row));
END;
CREATE TRIGGER edits_dropped AFTER DELETE ON edits BEGIN
  UPDATE content SET client_id = lower(hex(randomblob(16))) WHERE id = old.content_id;
END;

CREATE TABLE events(                   -- log for statistics and quotas:
  id INTEGER PRIMARY KEY,              -- view, home, share, follow, unfollow, match
  kind TEXT NOT NULL,
  user_id INT,                         -- the actor, only of matches
  owner_id INT,                        -- owner of the content or homepage, followed user; match: proposed user
  content_id INT,
  at INT NOT NULL
);
CREATE INDEX events_c ON events(content_id, kind, at);
CREATE INDEX events_matched ON events(user_id, owner_id) WHERE kind = 'match';
CREATE INDEX events_o ON events(owner_id, kind, at);
CREATE INDEX events_u ON events(user_id, kind, at);
CREATE TRIGGER events_added AFTER INSERT ON events WHEN new.kind = 'share' BEGIN
  UPDATE content SET shares = shares + 1 WHERE id = new.content_id;
END;
CREATE TRIGGER events_counted AFTER INSERT ON events
WHEN new.kind IN('view', 'home', 'share', 'follow', 'unfollow') BEGIN
  INSERT INTO counted VALUES(new.kind, new.owner_id, new.content_id, new.at, 1);
END;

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
  created_at INT NOT NULL,
  hash TEXT,
  seconds INT,
  may_be_sticker INT NOT NULL DEFAULT 1,
  was_used INT NOT NULL DEFAULT 0,
  unused_since INT
);
CREATE INDEX files_private ON files(created_at) WHERE private = 1;
CREATE INDEX files_u ON files(user_id, size);
CREATE TRIGGER files_gone AFTER DELETE ON files BEGIN
  INSERT OR IGNORE INTO spent_keys VALUES(old.key);
END;

CREATE TABLE frames(                   -- outbox: WebSocket messages of admin commands, sent by the server
  id INTEGER PRIMARY KEY,
  user_id INT NOT NULL,
  frame TEXT NOT NULL
);

CREATE VIRTUAL TABLE group_names USING fts5(
  pairs, content = '', contentless_delete = 1, prefix = 1, tokenize = "unicode61 categories 'L* M* N* P* S*'"
);

CREATE TABLE leftovers(                -- deleted rows whose quotes, comments and files are still to be removed
  place TEXT NOT NULL,                 -- content, comment, message; topic: it has lost a post and may be unused
  id INT NOT NULL,
  PRIMARY KEY(place, id)
) WITHOUT ROWID;

CREATE TABLE marks(                    -- likes, follows, views … that hold now: one row per user, kind and target
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  user_id INT NOT NULL,
  kind TEXT NOT NULL CHECK(kind IN('like', 'collect', 'go', 'nolike', 'view', 'clike', 'follow', 'block', 'hide')),
  target_id INT NOT NULL,              -- content; clike: comment; follow, block: user; hide: message
  at INT NOT NULL,
  closed_id INT,
  UNIQUE(user_id, kind, target_id)
);
CREATE INDEX marks_t ON marks(kind, target_id, at);
CREATE INDEX marks_u ON marks(user_id, kind, at);
CREATE TRIGGER marks_added_comment AFTER INSERT ON marks WHEN new.kind = 'clike' BEGIN
  UPDATE comments SET likes = likes + 1 WHERE id = new.target_id;
END;
CREATE TRIGGER marks_added_content AFTER INSERT ON marks WHEN new.kind IN('like', 'collect', 'go', 'view') BEGIN
  UPDATE content SET likes = likes + (new.kind = 'like'), collects = collects + (new.kind = 'collect'),
    visits = visits + (new.kind = 'go'), views = views + (new.kind = 'view' AND user_id <> new.user_id)
    WHERE id = new.target_id;
END;
CREATE TRIGGER marks_added_follow AFTER INSERT ON marks WHEN new.kind = 'follow' BEGIN
  UPDATE users SET fans = fans + 1 WHERE id = new.target_id;
  UPDATE users SET follows = follows + 1 WHERE id = new.user_id;
END;
CREATE TRIGGER marks_added_visitor AFTER INSERT ON marks WHEN new.kind = 'view' BEGIN
  UPDATE users SET visitors = visitors + 1
    WHERE id = (SELECT seller_id FROM product_views WHERE target_id = new.target_id AND user_id = new.user_id)
      AND NOT EXISTS(SELECT 1 FROM product_views
        WHERE seller_id = users.id AND user_id = new.user_id AND target_id <> new.target_id);
END;
CREATE TRIGGER marks_added_watcher AFTER INSERT ON marks WHEN new.kind = 'view' BEGIN
  INSERT INTO topic_watchers
    SELECT topic_id, user_id, at, 1 FROM topic_views WHERE content_id = new.target_id AND user_id = new.user_id
    ON CONFLICT DO UPDATE SET posts = posts + 1;
END;
CREATE TRIGGER marks_counted AFTER INSERT ON marks WHEN new.kind IN('like', 'collect') BEGIN
  INSERT INTO counted SELECT new.kind, user_id, id, new.at, 1 FROM content WHERE id = new.target_id;
END;
CREATE TRIGGER marks_removed_comment AFTER DELETE ON marks WHEN old.kind = 'clike' BEGIN
  UPDATE comments SET likes = likes - 1 WHERE id = old.target_id;
END;
CREATE TRIGGER marks_removed_content AFTER DELETE ON marks WHEN old.kind IN('like', 'collect', 'go', 'view') BEGIN
  UPDATE content SET likes = likes - (old.kind = 'like'), collects = collects - (old.kind = 'collect'),
    visits = visits - (old.kind = 'go'), views = views - (old.kind = 'view' AND user_id <> old.user_id
      AND EXISTS(SELECT 1 FROM users WHERE id = old.user_id AND deleted_at IS NOT NULL)) WHERE id = old.target_id;
END;
CREATE TRIGGER marks_removed_follow AFTER DELETE ON marks WHEN old.kind = 'follow' BEGIN
  UPDATE users SET fans = fans - 1 WHERE id = old.target_id;
  UPDATE users SET follows = follows - 1 WHERE id = old.user_id;
END;
CREATE TRIGGER marks_removed_visitor AFTER DELETE ON marks
WHEN old.kind = 'view' AND EXISTS(SELECT 1 FROM users WHERE id = old.user_id AND deleted_at IS NOT NULL) BEGIN
  UPDATE users SET visitors = visitors - 1
    WHERE id = (SELECT user_id FROM content WHERE id = old.target_id AND kind IN(11, 12) AND user_id <> old.user_id)
      AND NOT EXISTS(SELECT 1 FROM product_views WHERE seller_id = users.id AND user_id = old.user_id);
END;
CREATE TRIGGER marks_removed_watcher AFTER DELETE ON marks
WHEN old.kind = 'view' AND old.user_id <> (SELECT user_id FROM content WHERE id = old.target_id) BEGIN
  UPDATE topic_watchers SET posts = posts - 1 WHERE user_id = old.user_id
    AND topic_id IN (SELECT topic_id FROM topic_content WHERE content_id = old.target_id);
  DELETE FROM topic_watchers WHERE user_id = old.user_id AND posts <= 0
    AND topic_id IN (SELECT topic_id FROM topic_content WHERE content_id = old.target_id);
END;
CREATE TRIGGER marks_unblocked AFTER DELETE ON marks WHEN old.kind = 'block'
  AND NOT EXISTS(SELECT 1 FROM marks WHERE kind = 'block' AND target_id = old.target_id)
  AND NOT EXISTS(SELECT 1 FROM reports WHERE type = 'user' AND target_id = old.target_id) BEGIN
  DELETE FROM closed_numbers WHERE user_id = old.target_id AND suspended IS NULL;
END;
CREATE TRIGGER marks_uncounted AFTER DELETE ON marks WHEN old.kind IN('like', 'collect') BEGIN
  INSERT INTO counted SELECT old.kind, user_id, id, old.at, -1 FROM content WHERE id = old.target_id;
END;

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
  unread INT NOT NULL DEFAULT 0,
  removed INT NOT NULL DEFAULT 0,
  PRIMARY KEY(chat_id, user_id)
) WITHOUT ROWID;
CREATE INDEX members_u ON members(user_id, left_at);

CREATE VIRTUAL TABLE message_words USING fts5(
  words, content = '', contentless_delete = 1, tokenize = "unicode61 categories 'L* M* N* P* S*'"
);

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
  about_id INT,
  UNIQUE(chat_id, user_id, client_id)
);
CREATE INDEX messages_about ON messages(about_id) WHERE type = 2;
CREATE INDEX messages_i ON messages(chat_id, id);
CREATE INDEX messages_media ON messages(media) WHERE media IS NOT NULL;
CREATE INDEX messages_r ON messages(ref_id) WHERE ref_id IS NOT NULL;
CREATE TRIGGER messages_added AFTER INSERT ON messages WHEN new.type = 0 BEGIN
  INSERT INTO message_words(rowid, words) VALUES(new.id, pairs(new.content, new.chat_id || ':'));
END;
CREATE TRIGGER messages_erased AFTER UPDATE OF recalled_at ON messages WHEN new.recalled_at IS NOT NULL BEGIN
  INSERT OR IGNORE INTO leftovers VALUES('message', new.id);
  INSERT OR IGNORE INTO shown_files SELECT new.media, 'message', new.id WHERE new.media IS NOT NULL;
  UPDATE messages SET content = '', media = NULL WHERE id = new.id;
END;
CREATE TRIGGER messages_recalled AFTER UPDATE OF recalled_at ON messages WHEN new.type = 0 BEGIN
  DELETE FROM message_words WHERE rowid = new.id;
END;

CREATE TABLE migrations(name TEXT PRIMARY KEY) WITHOUT ROWID;

CREATE TABLE notices(
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  user_id INT NOT NULL,
  type INT NOT NULL,                   -- 0 follow, 1 comment, 2 collect, 3 like, 7 mention, 8 system, 11 activity
  actor_id INT,
  comment_id INT,
  content TEXT,
  quote TEXT,
  link TEXT,
  img TEXT,
  created_at INT NOT NULL,
  read_at INT,
  told_id INT REFERENCES comments,
  about_id INT,
  title TEXT
);
CREATE INDEX notices_a ON notices(user_id, actor_id, type);
CREATE INDEX notices_about ON notices(about_id);
CREATE INDEX notices_i ON notices(user_id, type, id);
CREATE INDEX notices_quotes ON notices(comment_id) WHERE comment_id IS NOT NULL;
CREATE INDEX notices_r ON notices(user_id, type) WHERE read_at IS NULL;
CREATE INDEX notices_told ON notices(told_id) WHERE told_id IS NOT NULL;

CREATE TABLE orders(                   -- product order, booth or ticket booking, activity sign-up (one row per ticket)
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  no TEXT NOT NULL UNIQUE,             -- 15 random digits, which give access to a ticket
  client_id TEXT,                      -- only in old orders: the table `answered` replaced it
  kind TEXT NOT NULL CHECK(kind IN('product', 'booth', 'ticket', 'signup')),
  buyer_id INT NOT NULL,
  seller_id INT NOT NULL,
  content_id INT NOT NULL REFERENCES content,
  sku_id INT,
  title TEXT,
  sku_name TEXT,
  qty INT NOT NULL,
  unit INT NOT NULL DEFAULT 0,
  total INT NOT NULL DEFAULT 0,
  status TEXT NOT NULL CHECK(status IN('unpaid', 'open', 'used', 'done', 'cancelled', 'refunding', 'refunded')),
  people TEXT NOT NULL DEFAULT '[]',
  contact TEXT NOT NULL DEFAULT '{}',
  buyer_hid INT NOT NULL DEFAULT 0,
  seller_hid INT NOT NULL DEFAULT 0,
  created_at INT NOT NULL,
  changed_at INT,
  aftersale INT NOT NULL DEFAULT 0,
  refused_at INT,
  leaves_at INT,
  returns_at INT,
  travel TEXT,
  buyer_gone INT NOT NULL DEFAULT 0,
  expired INT NOT NULL DEFAULT 0,
  waiting INT NOT NULL DEFAULT 0,
  documents TEXT,
  used_at INT,
  ticket_hid INT NOT NULL DEFAULT 0,
  revived_at INT,
  refund_until INT,
  masked INT NOT NULL DEFAULT 0,
  freed_at INT,
  first_departure INT NOT NULL DEFAULT 0,
  owed INT NOT NULL DEFAULT 0,
  UNIQUE(buyer_id, kind, client_id)
);
CREATE INDEX orders_aftersale ON orders(seller_id, id) WHERE aftersale = 1;
CREATE INDEX orders_b ON orders(buyer_id, kind, created_at);
CREATE INDEX orders_buyer_gone ON orders(buyer_id) WHERE buyer_gone = 1;
CREATE INDEX orders_c ON orders(content_id, kind);
CREATE INDEX orders_guests ON orders(content_id, buyer_id, id) WHERE kind = 'signup';
CREATE INDEX orders_s ON orders(seller_id, kind, created_at);
CREATE INDEX orders_travelling ON orders(returns_at) WHERE kind = 'product' AND status = 'open';
CREATE INDEX orders_unmasked ON orders(id) WHERE masked = 0;
CREATE INDEX orders_unpaid ON orders(created_at) WHERE status = 'unpaid';
CREATE TRIGGER orders_added AFTER INSERT ON orders WHEN new.status IN('open', 'done', 'refunding') BEGIN
  UPDATE content SET sold = sold + new.qty WHERE id = new.content_id;
END;
CREATE TRIGGER orders_changed AFTER UPDATE OF status ON orders BEGIN
  UPDATE content SET sold = sold + new.qty * (new.status IN('open', 'done', 'refunding'))
    - old.qty * (old.status IN('open', 'done', 'refunding')) WHERE id = new.content_id;
END;
CREATE TRIGGER orders_dated AFTER INSERT ON orders WHEN new.kind = 'product' BEGIN
  UPDATE orders SET (leaves_at, returns_at, travel) =
    (SELECT start_at, coalesce(end_at, start_at, new.created_at + 15724800000), data ->> 'groupchuxingtime'
      FROM content WHERE id = new.content_id)
  WHERE id = new.id;
END;

CREATE TABLE outdated_words(           -- full-text indexes whose entries up to this id have the format of an older version
  name TEXT PRIMARY KEY,
  up_to INT NOT NULL
) WITHOUT ROWID;

CREATE TABLE own_addresses(
  user_id INTEGER NOT NULL,
  ip TEXT NOT NULL,
  at INTEGER NOT NULL,
  PRIMARY KEY(user_id, ip)
) WITHOUT ROWID;

CREATE VIEW product_views AS
  SELECT c.user_id AS seller_id, m.user_id, m.target_id FROM content c
    JOIN marks m ON m.kind = 'view' AND m.target_id = c.id AND m.user_id <> c.user_id WHERE c.kind IN(11, 12);

CREATE TABLE reports(
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  user_id INT NOT NULL,
  type TEXT NOT NULL,
  target_id INT NOT NULL,
  reason TEXT NOT NULL,
  info TEXT,
  created_at INT NOT NULL,
  closed_id INT
);
CREATE INDEX reports_t ON reports(type, target_id);
CREATE TRIGGER reports_closed AFTER DELETE ON reports WHEN old.type = 'user'
  AND NOT EXISTS(SELECT 1 FROM marks WHERE kind = 'block' AND target_id = old.target_id)
  AND NOT EXISTS(SELECT 1 FROM reports WHERE type = 'user' AND target_id = old.target_id) BEGIN
  DELETE FROM closed_numbers WHERE user_id = old.target_id AND suspended IS NULL;
END;

CREATE TABLE saves(
  id INTEGER PRIMARY KEY,
  user_id INT NOT NULL,
  name TEXT NOT NULL,
  content_id INT NOT NULL REFERENCES content,
  was_published INT NOT NULL DEFAULT 0, -- 1: this save published the entry (for older apps, see legacySaves.ts)
  UNIQUE(user_id, name)
);

CREATE TABLE search_words(
  word TEXT PRIMARY KEY COLLATE NOCASE,
  people INT NOT NULL,
  heat REAL NOT NULL
) WITHOUT ROWID;
CREATE INDEX search_words_h ON search_words(heat);
CREATE TRIGGER search_words_unsaid AFTER UPDATE OF people ON search_words WHEN new.people <= 0 BEGIN
  DELETE FROM search_words WHERE word = new.word;
END;

CREATE VIEW searched_content AS     -- what `content_words` contains, as parameters of the SQL function `words`
  SELECT c.id, c.kind, c.title, substr(c.body, 1, 20000) AS body, c.city, c.place, region.name AS region, above.name AS province,
    top.name AS country, strftime('%Y', c.start_at / 1000 + 28800, 'unixepoch') AS year
  FROM content c LEFT JOIN dics region ON region.id = c.region_id LEFT JOIN dics above ON above.id = region.parent_id
    LEFT JOIN dics top ON top.id = above.parent_id
  WHERE c.public = 1 AND NOT EXISTS(SELECT 1 FROM users WHERE id = c.user_id AND suspended IS NOT NULL);

CREATE TABLE searches(id INTEGER PRIMARY KEY, user_id INT, word TEXT NOT NULL, at INT NOT NULL);
CREATE INDEX searches_i ON searches(user_id, at);
CREATE INDEX searches_w ON searches(user_id, word);
CREATE TRIGGER searches_added AFTER INSERT ON searches BEGIN
  INSERT INTO search_words VALUES(new.word, 1, pow(2, (new.at - 1735689600000) / 1296000000.0))
    ON CONFLICT DO UPDATE SET people = people + 1, heat = heat + excluded.heat;
END;
CREATE TRIGGER searches_removed AFTER DELETE ON searches BEGIN
  UPDATE search_words SET people = people - 1, heat = heat - pow(2, (old.at - 1735689600000) / 1296000000.0)
    WHERE word = old.word;
END;
CREATE TRIGGER searches_repeated AFTER UPDATE OF at ON searches BEGIN
  UPDATE search_words SET heat = heat + pow(2, (new.at - 1735689600000) / 1296000000.0)
    - pow(2, (old.at - 1735689600000) / 1296000000.0) WHERE word = new.word;
END;

CREATE TABLE shown_files(
  key TEXT NOT NULL,
  place TEXT NOT NULL,                 -- content, edit (by the id of its content), comment or message
  id INT NOT NULL,
  PRIMARY KEY(key, place, id)
) WITHOUT ROWID;
CREATE INDEX shown_files_i ON shown_files(id, place);

CREATE TABLE skus(
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  content_id INT NOT NULL REFERENCES content,
  name TEXT,
  item TEXT,
  price INT NOT NULL,
  stock INT NOT NULL,
  gone INT NOT NULL DEFAULT 0,
  place INTEGER NOT NULL DEFAULT 0
);
CREATE INDEX skus_i ON skus(content_id);

CREATE TABLE spent_keys(key TEXT PRIMARY KEY) WITHOUT ROWID;

CREATE TABLE stickers(id INTEGER PRIMARY KEY AUTOINCREMENT, user_id INT NOT NULL, url TEXT NOT NULL, label TEXT);
CREATE INDEX stickers_u ON stickers(user_id);
CREATE INDEX stickers_url ON stickers(url);

CREATE TABLE tokens(
  hash TEXT PRIMARY KEY,
  user_id INT NOT NULL REFERENCES users,
  created_at INT NOT NULL,
  expires_at INT NOT NULL,
  locates INT NOT NULL DEFAULT 0
);
CREATE INDEX tokens_e ON tokens(expires_at);
CREATE INDEX tokens_u ON tokens(user_id);
CREATE TRIGGER tokens_located AFTER DELETE ON tokens WHEN OLD.locates BEGIN
  UPDATE users SET lat = NULL, lng = NULL, located_at = NULL WHERE id = OLD.user_id;
END;

CREATE TABLE topic_content(topic_id INT, content_id INT, at INT, PRIMARY KEY(topic_id, content_id)) WITHOUT ROWID;
CREATE INDEX topic_content_c ON topic_content(content_id);
CREATE INDEX topic_content_t ON topic_content(topic_id, at);
CREATE TRIGGER topic_content_added AFTER INSERT ON topic_content BEGIN
  UPDATE topic_content SET at = (SELECT published_at FROM content WHERE id = new.content_id)
    WHERE topic_id = new.topic_id AND content_id = new.content_id;
  INSERT INTO topic_watchers
    SELECT topic_id, user_id, at, 1 FROM topic_views WHERE topic_id = new.topic_id AND content_id = new.content_id
    ON CONFLICT DO UPDATE SET posts = posts + 1;
END;
CREATE TRIGGER topic_content_lost AFTER DELETE ON topic_content WHEN EXISTS(SELECT 1 FROM topics WHERE id = old.topic_id)
BEGIN
  INSERT OR IGNORE INTO leftovers VALUES('topic', old.topic_id);
END;

CREATE VIEW topic_views AS
  SELECT t.topic_id, t.content_id, m.user_id, m.at FROM topic_content t JOIN content c ON c.id = t.content_id
    JOIN marks m ON m.kind = 'view' AND m.target_id = c.id AND m.user_id <> c.user_id;

CREATE TABLE topic_watchers(topic_id INT, user_id INT, at INT NOT NULL, posts INT NOT NULL DEFAULT 1, PRIMARY KEY(topic_id, user_id)) WITHOUT ROWID;
CREATE INDEX topic_watchers_t ON topic_watchers(topic_id, at);
CREATE TRIGGER watchers_added AFTER INSERT ON topic_watchers BEGIN
  UPDATE topics SET watchers = watchers + 1, heat = heat + pow(2, (new.at - 1735689600000) / 1296000000.0)
    WHERE id = new.topic_id;
END;
CREATE TRIGGER watchers_removed AFTER DELETE ON topic_watchers BEGIN
  UPDATE topics SET watchers = watchers - 1, heat = heat - pow(2, (old.at - 1735689600000) / 1296000000.0)
    WHERE id = old.topic_id;
END;

CREATE TABLE topics(
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  name TEXT NOT NULL UNIQUE COLLATE NOCASE,
  cover TEXT,
  info TEXT,
  watchers INT NOT NULL DEFAULT 0,
  heat REAL NOT NULL DEFAULT 0
);
CREATE INDEX topics_cover ON topics(cover) WHERE cover IS NOT NULL;
CREATE INDEX topics_h ON topics(heat);
CREATE INDEX topics_w ON topics(watchers);

CREATE TABLE user_days(
  user_id INT NOT NULL,
  day INT NOT NULL,                    -- days since 1970
  kind TEXT NOT NULL,                  -- view, home, share, follow, unfollow; like, collect; comment, danmu
  n INT NOT NULL,
  PRIMARY KEY(user_id, day, kind)
) WITHOUT ROWID;

CREATE VIRTUAL TABLE user_names USING fts5(
  pairs, content = '', contentless_delete = 1, prefix = 1, tokenize = "unicode61 categories 'L* M* N* P* S*'"
);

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
  deleted_at INT,
  fans INT NOT NULL DEFAULT 0,
  follows INT NOT NULL DEFAULT 0,
  suspended TEXT,
  visitors INT NOT NULL DEFAULT 0,
  suspended_at INT
);
CREATE INDEX users_avatar ON users(avatar) WHERE avatar IS NOT NULL;
CREATE INDEX users_cover ON users(cover) WHERE cover IS NOT NULL;
CREATE INDEX users_fans ON users(fans) WHERE deleted_at IS NULL;
CREATE INDEX users_nickname ON users(nickname);
CREATE INDEX users_place ON users(lat, lng, seen_at, located_at) WHERE deleted_at IS NULL;
CREATE INDEX users_seen ON users(seen_at) WHERE deleted_at IS NULL;
CREATE INDEX users_suspended ON users(id) WHERE suspended IS NOT NULL;
CREATE INDEX users_trail ON users(trail_cover) WHERE trail_cover IS NOT NULL;
CREATE TRIGGER users_added AFTER INSERT ON users WHEN new.deleted_at IS NULL BEGIN
  INSERT INTO user_names(rowid, pairs) VALUES(new.id, pairs(new.nickname));
END;
CREATE TRIGGER users_hidden AFTER UPDATE OF suspended ON users
WHEN (old.suspended IS NULL) <> (new.suspended IS NULL) BEGIN
  UPDATE comments SET hidden = EXISTS(SELECT 1 FROM users WHERE suspended IS NOT NULL
      AND id IN (comments.user_id, (SELECT above.user_id FROM comments above WHERE above.id = comments.parent_id)))
    WHERE id IN (SELECT id FROM comments WHERE user_id = new.id UNION
      SELECT answer.id FROM comments c JOIN comments answer
        ON answer.content_id = c.content_id AND answer.kind = 'comment' AND answer.parent_id = c.id
      WHERE c.user_id = new.id AND c.kind = 'comment' AND c.parent_id = 0);
  UPDATE content SET title = title WHERE user_id = new.id AND public = 1; -- renews the search index
END;
CREATE TRIGGER users_renamed AFTER UPDATE OF nickname, deleted_at ON users BEGIN
  DELETE FROM user_names WHERE rowid = new.id;
  INSERT INTO user_names(rowid, pairs)
    SELECT new.id, pairs(new.nickname) WHERE new.deleted_at IS NULL;
END;
