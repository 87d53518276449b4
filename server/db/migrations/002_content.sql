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
  sort INT NOT NULL DEFAULT 0
);
CREATE INDEX dics_i ON dics(type, parent_id, sort);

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
  UNIQUE(user_id, client_id)
);
CREATE INDEX content_i ON content(public, kind, published_at);
CREATE INDEX content_p ON content(public, published_at, kind);
CREATE INDEX content_u ON content(user_id, kind, status);
CREATE INDEX content_t ON content(kind, start_at);

CREATE TABLE marks(                    -- likes, follows, views … that hold now: one row per user, kind and target
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  user_id INT NOT NULL,
  kind TEXT NOT NULL CHECK(kind IN('like', 'collect', 'go', 'nolike', 'view', 'clike', 'follow', 'block', 'hide')),
  target_id INT NOT NULL,              -- content; clike: comment; follow, block: user; hide: message
  at INT NOT NULL,
  UNIQUE(user_id, kind, target_id)
);
CREATE INDEX marks_t ON marks(kind, target_id, at);

CREATE TABLE events(                   -- log for statistics and quotas:
  id INTEGER PRIMARY KEY,              -- view, home, share, follow, unfollow, match
  kind TEXT NOT NULL,
  user_id INT,                         -- the actor, only of matches
  owner_id INT,                        -- owner of the content or homepage, followed user; match: proposed user
  content_id INT,
  at INT NOT NULL
);
CREATE INDEX events_o ON events(owner_id, kind, at);
CREATE INDEX events_u ON events(user_id, kind, at);
CREATE INDEX events_c ON events(content_id, kind, at);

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
  deleted_at INT
);
CREATE INDEX comments_i ON comments(content_id, kind, parent_id, created_at);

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
  read_at INT
);
CREATE INDEX notices_i ON notices(user_id, type, id);
CREATE INDEX notices_a ON notices(user_id, actor_id, type);
CREATE INDEX notices_r ON notices(user_id, type) WHERE read_at IS NULL;

CREATE TABLE stickers(id INTEGER PRIMARY KEY AUTOINCREMENT, user_id INT NOT NULL, url TEXT NOT NULL, label TEXT);

CREATE TABLE reports(
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  user_id INT NOT NULL,
  type TEXT NOT NULL,
  target_id INT NOT NULL,
  reason TEXT NOT NULL,
  info TEXT,
  created_at INT NOT NULL
);
