-- An activity whose end isn't after its start lasts until the end of its day, by the clock of the venue.
UPDATE content SET end_at = same_time(local - (local + 28800000) % 86400000 + 86399000, NULL, zone)
  FROM (SELECT id AS activity, same_time(start_at, zone, NULL) AS local FROM content
    WHERE kind = 50 AND end_at <= start_at) WHERE id = activity;
