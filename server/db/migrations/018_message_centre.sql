CREATE INDEX users_fans ON users(fans) WHERE deleted_at IS NULL; -- whom newcomers are recommended to follow
