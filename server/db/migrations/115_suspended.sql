ALTER TABLE users ADD COLUMN suspended TEXT; -- why this account is closed to its owner; NULL: it is open
