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
