CREATE INDEX users_fans ON users(fans) WHERE deleted_at IS NULL; -- recommended users: those with the most fans
