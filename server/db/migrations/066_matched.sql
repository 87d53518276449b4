-- Whether two users have been proposed to each other.
CREATE INDEX events_matched ON events(user_id, owner_id) WHERE kind = 'match';
