-- Choices are shown in the order of their form, also after one of them has got another name.
ALTER TABLE skus ADD COLUMN place INTEGER NOT NULL DEFAULT 0;
