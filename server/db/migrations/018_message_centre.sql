CREATE INDEX users_fans ON users(fans) WHERE deleted_at IS NULL; -- recommendations for new users
