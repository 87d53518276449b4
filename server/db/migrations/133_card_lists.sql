-- Users delete a card from the list of requests (`from_hid`, `to_hid`) or from that of exchanged cards: each list
-- has a flag of its own for the sender and for the receiver.
ALTER TABLE cards ADD COLUMN from_hid_exchange INT NOT NULL DEFAULT 0;
ALTER TABLE cards ADD COLUMN to_hid_exchange INT NOT NULL DEFAULT 0;
UPDATE cards SET from_hid_exchange = from_hid, to_hid_exchange = to_hid WHERE status = 1;

-- Matches ignore old positions.
DROP INDEX users_place;
CREATE INDEX users_place ON users(lat, lng, seen_at, located_at) WHERE deleted_at IS NULL;
