-- Views that users have removed from their history: somebody who looks again isn't counted twice. `viewer` is a keyed
-- hash of the user and the content, which tells nobody who has seen what.
CREATE TABLE cleared_views(viewer TEXT PRIMARY KEY, at INT NOT NULL) WITHOUT ROWID;
