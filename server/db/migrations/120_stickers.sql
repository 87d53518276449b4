-- Some stickers are stored only on the user's phone, so any picture that they have sent in a chat may be one. 0: was
-- sent as a photo. For older pictures this is unknown.
ALTER TABLE files ADD COLUMN may_be_sticker INT NOT NULL DEFAULT 1;
