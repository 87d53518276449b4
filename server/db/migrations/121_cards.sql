-- Share cards and contact cards now refer to people only by id, as `shareCards.ts` stores them: so the name and picture
-- of a deleted account also disappear from other users' chats.
UPDATE messages SET content = '|' || person.id, media = NULL
FROM (SELECT id AS card, CAST(substr(content, length(rtrim(content, '0123456789')) + 1) AS INT) AS id
      FROM messages WHERE type = 7 AND rtrim(content, '0123456789') GLOB '*|') person
WHERE messages.id = person.card AND EXISTS(SELECT 1 FROM users WHERE id = person.id);

UPDATE messages SET content = substr(content, 1, start) || CASE WHEN json_valid(record) THEN replace(json_set(
    json_remove(record, '$.authorName', '$.authorAvatar', '$.authorDesc'), '$.authorId', author), '|', '\u007c') ELSE record END
FROM (SELECT x.id AS card, instr(x.content, '|{') AS start, substr(x.content, instr(x.content, '|{') + 1) AS record,
        c.user_id AS author
      FROM messages x JOIN content c ON c.id = linked_id(x.content)
      WHERE x.type = 2 AND x.content GLOB '*|{*' AND c.deleted_at IS NULL)
WHERE messages.id = card;
