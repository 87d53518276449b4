-- Current and upcoming exhibitions, with all columns that filter or sort their lists.
CREATE INDEX content_ahead ON content(end_at, start_at, collects, region_id, cat_id, city, lat, lng, power)
  WHERE kind = 2 AND public = 1;
