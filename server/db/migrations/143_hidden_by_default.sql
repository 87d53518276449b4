-- "trail:default" in users.hidden: hidden on the homepage because the account is new, which doesn't make its user
-- anonymous among participants. Accounts made since December 29th, 2026, 9:04 UTC began with "expos" and "trail". Those
-- in which either has been changed keep both as their user's choice.
UPDATE users SET hidden = replace(replace(hidden, '"expos"', '"expos:default"'), '"trail"', '"trail:default"')
WHERE created_at >= 1798535072000 AND substr(hidden, 1, 16) = '["expos","trail"';
