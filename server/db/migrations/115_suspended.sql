ALTER TABLE users ADD COLUMN suspended TEXT; -- reason for the suspension; NULL: not suspended
