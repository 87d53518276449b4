-- Exhibitions and activities use the local time of their place. Until now, all times were read as China's: the entered
-- time stays, so the timestamp changes.
ALTER TABLE content ADD COLUMN zone TEXT; -- such as 'Europe/Berlin'; NULL: China's

CREATE TABLE region_zones AS SELECT id, (
  SELECT zone_at(lat, lng) FROM dics city
  WHERE lat IS NOT NULL AND (city.id = region.id OR city.parent_id IN(region.id, region.parent_id))
  ORDER BY city.id = region.id DESC, city.parent_id = region.id DESC, city.id LIMIT 1
) AS zone FROM dics region WHERE type = 3;
UPDATE content SET zone = iif(lat IS NULL, (SELECT zone FROM region_zones WHERE id = region_id), zone_at(lat, lng))
WHERE kind IN(2, 50) AND (region_id IS NOT NULL OR lat IS NOT NULL);
DROP TABLE region_zones;

-- An exhibition now ends when its last day ends, not when that day begins.
CREATE TABLE dated AS SELECT id, start_at, end_at FROM content
WHERE kind = 2 AND end_at IS NOT NULL OR kind IN(2, 50) AND zone IS NOT NULL;
UPDATE content SET end_at = (end_at + 28800000) / 86400000 * 86400000 + 57599000 WHERE kind = 2 AND end_at IS NOT NULL;
UPDATE content SET start_at = same_time(start_at, NULL, zone), end_at = same_time(end_at, NULL, zone)
WHERE kind IN(2, 50) AND zone IS NOT NULL;

-- Updates the snapshot of the demo data, which would otherwise count as changed and keep its dates.
UPDATE demo SET row = json_replace(row, start_place, c.start_at, end_place, c.end_at)
FROM dated, content c, (
  SELECT max(iif(name.value = 'start_at', '$[' || name.key || ']', '')) AS start_place,
    max(iif(name.value = 'end_at', '$[' || name.key || ']', '')) AS end_place
  FROM config, json_each(config.value, '$.columns.content') name WHERE config.key = 'demo'
)
WHERE demo.name = 'content' AND dated.id = demo.id AND c.id = demo.id
  AND row ->> start_place IS dated.start_at AND row ->> end_place IS dated.end_at;
DROP TABLE dated;

-- Adds `zone` to the indexes for lists.
DROP INDEX content_ahead;
CREATE INDEX content_ahead ON content(end_at, start_at, collects, region_id, cat_id, city, lat, lng, power, zone)
  WHERE kind = 2 AND public = 1;
DROP INDEX activities_ahead;
CREATE INDEX activities_ahead ON content(end_at, start_at, city, lat, lng, cat_id, collects, data ->> 'tags', user_id, zone)
  WHERE kind = 50 AND public = 1;
