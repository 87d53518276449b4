ALTER TABLE dics ADD COLUMN added_by INT; -- the user who added this city
