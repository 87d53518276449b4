-- Random pictures of users are found by the index `users_avatar`.
DROP INDEX users_a;
