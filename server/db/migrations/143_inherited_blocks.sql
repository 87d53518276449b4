-- A block or report of a closed account also applies to a new account with the same phone number. These rows name the
-- closed account, to which the entry in the blacklist belongs.
ALTER TABLE marks ADD COLUMN closed_id INT;
ALTER TABLE reports ADD COLUMN closed_id INT;
