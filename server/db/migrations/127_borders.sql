-- Time zones now follow the exact borders: some towns in China had the time of a neighbouring country. The entered
-- time stays, so the timestamp changes.
CREATE TABLE region_zones(id INTEGER PRIMARY KEY, zone TEXT);
INSERT INTO region_zones SELECT region.id, zone_at(city.lat, city.lng) FROM dics region JOIN dics city ON city.id = (
  SELECT id FROM dics WHERE lat IS NOT NULL AND (id = region.id OR parent_id IN(region.id, region.parent_id))
  ORDER BY id = region.id DESC, parent_id = region.id DESC, id LIMIT 1
) WHERE region.type = 3;

CREATE TABLE moved(id INTEGER PRIMARY KEY, old_zone TEXT, new_zone TEXT);
INSERT INTO moved SELECT id, zone,
  iif(lat IS NULL, (SELECT zone FROM region_zones WHERE id = region_id), zone_at(lat, lng))
FROM content WHERE kind IN(2, 50) AND deleted_at IS NULL;
-- A tour's first SKU names its departure city. Each city is looked up once, since many tours share it.
WITH tours AS MATERIALIZED (
  SELECT id, zone, (SELECT name FROM skus WHERE content_id = content.id AND gone = 0 ORDER BY place, id LIMIT 1) AS departure
  FROM content WHERE kind = 11 AND deleted_at IS NULL
), departures AS MATERIALIZED (
  SELECT departure, (
    SELECT region.zone FROM dics city JOIN region_zones region USING(id)
    WHERE city.lat IS NOT NULL AND added_by IS NULL AND substr(departure, 1, length(name)) = name
    ORDER BY length(name) DESC LIMIT 1
  ) AS zone FROM (SELECT DISTINCT departure FROM tours)
)
INSERT INTO moved SELECT id, tours.zone, departures.zone FROM tours JOIN departures USING(departure);
DELETE FROM moved WHERE old_zone IS new_zone;

UPDATE orders SET leaves_at = same_time(leaves_at, old_zone, new_zone), returns_at = same_time(returns_at, old_zone, new_zone)
FROM moved WHERE content_id = moved.id AND orders.kind = 'product';
UPDATE content SET start_at = same_time(start_at, old_zone, new_zone), end_at = same_time(end_at, old_zone, new_zone),
  zone = new_zone
FROM moved WHERE content.id = moved.id;
DROP TABLE moved;
DROP TABLE region_zones;
