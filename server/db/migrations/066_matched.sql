-- Finds out whether two users were already proposed to each other.
CREATE INDEX events_matched ON events(user_id, owner_id) WHERE kind = 'match';
