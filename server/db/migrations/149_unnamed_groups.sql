-- Groups without a name were called "群聊(4人)", and kept that number when members came or left.
UPDATE chats SET name = '群聊'
WHERE kind = 'group' AND name = '群聊(' || CAST(substr(name, 4) AS INTEGER) || '人)';
