-- The indexes of names leave out punctuation now: "刘总新能源" finds "刘总·新能源".
INSERT INTO user_names(user_names) VALUES('delete-all');
INSERT INTO user_names(rowid, pairs) SELECT id, pairs(nickname) FROM users WHERE deleted_at IS NULL;
INSERT INTO group_names(group_names) VALUES('delete-all');
INSERT INTO group_names(rowid, pairs)
  SELECT id, pairs(name) FROM chats WHERE kind = 'group' AND open = 1 AND closed_at IS NULL;
