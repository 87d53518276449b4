-- Position in the product's form. SKUs keep their order, also when one is renamed.
ALTER TABLE skus ADD COLUMN place INTEGER NOT NULL DEFAULT 0;
