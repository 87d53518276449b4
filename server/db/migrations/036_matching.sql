-- Users nearby and recently active users, for matching.
CREATE INDEX users_place ON users(lat, lng, seen_at) WHERE deleted_at IS NULL;
CREATE INDEX users_seen ON users(seen_at) WHERE deleted_at IS NULL;
CREATE INDEX cards_exchanged ON cards(handled_at) WHERE status = 1;
