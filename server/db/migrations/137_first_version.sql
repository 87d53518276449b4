-- The version that phones got from the website: update packages must be newer. All servers so far delivered this one.
-- A new database gets the current version instead.
INSERT INTO config(key, value) VALUES('firstVersionCode', '1250');
