-- A phone's own stickers are stored only there, so any picture that its user has sent in a chat may be one. 0: was
-- uploaded as the photo of a message. For older pictures this is unknown.
ALTER TABLE files ADD COLUMN may_be_sticker INT NOT NULL DEFAULT 1;
