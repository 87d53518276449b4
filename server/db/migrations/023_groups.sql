-- 1: the member was removed from the group, and can only rejoin if an administrator invites them again.
ALTER TABLE members ADD COLUMN removed INT NOT NULL DEFAULT 0;

-- Full-text index of chat messages, by bigrams. Each begins with the chat's id ("7:你好"), so that a search reads no
-- other chats.
CREATE VIRTUAL TABLE message_words USING fts5(
  words, content = '', contentless_delete = 1, tokenize = "unicode61 categories 'L* M* N* P* S*'"
);
INSERT INTO message_words(rowid, words) SELECT id, pairs(content, chat_id || ':') FROM messages WHERE type = 0;

CREATE TRIGGER messages_added AFTER INSERT ON messages WHEN new.type = 0 BEGIN
  INSERT INTO message_words(rowid, words) VALUES(new.id, pairs(new.content, new.chat_id || ':'));
END;
CREATE TRIGGER messages_recalled AFTER UPDATE OF recalled_at ON messages WHEN new.type = 0 BEGIN
  DELETE FROM message_words WHERE rowid = new.id;
END;

-- Full-text index of the names of open groups.
CREATE VIRTUAL TABLE group_names USING fts5(
  pairs, content = '', contentless_delete = 1, prefix = 1, tokenize = "unicode61 categories 'L* M* N* P* S*'"
);
INSERT INTO group_names(rowid, pairs)
  SELECT id, pairs(name) FROM chats WHERE kind = 'group' AND open = 1 AND closed_at IS NULL;

CREATE TRIGGER groups_added AFTER INSERT ON chats WHEN new.kind = 'group' AND new.open = 1 BEGIN
  INSERT INTO group_names(rowid, pairs) VALUES(new.id, pairs(new.name));
END;
CREATE TRIGGER groups_renamed AFTER UPDATE OF name, open, closed_at ON chats WHEN new.kind = 'group' BEGIN
  DELETE FROM group_names WHERE rowid = new.id;
  INSERT INTO group_names(rowid, pairs)
    SELECT new.id, pairs(new.name) WHERE new.open = 1 AND new.closed_at IS NULL;
END;
