-- A phone's own stickers are known to nobody else: any picture that its owner has sent in a chat may be one. Only what
-- went up as the photo of a message surely isn't, and of older pictures nobody can tell.
ALTER TABLE files ADD COLUMN may_be_sticker INT NOT NULL DEFAULT 1;
