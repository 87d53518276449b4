-- Photos of documents that no application contains are deleted after a while, see `removeOldDocuments`.
CREATE INDEX files_private ON files(created_at) WHERE private = 1;
UPDATE files SET may_be_sticker = 0 WHERE private = 1;
