-- Tours and their orders use the local time of the departure city, which the tour's first SKU names.
CREATE TABLE tour_zones AS SELECT content_id, (
  SELECT zone_at(lat, lng) FROM dics city
  WHERE type = 3 AND lat IS NOT NULL AND added_by IS NULL AND substr(sku.name, 1, length(city.name)) = city.name
  ORDER BY length(city.name) DESC LIMIT 1
) AS zone
FROM content c JOIN skus sku ON sku.id =
  (SELECT id FROM skus WHERE content_id = c.id AND gone = 0 ORDER BY place, id LIMIT 1)
WHERE c.kind = 11;
DELETE FROM tour_zones WHERE zone IS NULL;
UPDATE orders SET leaves_at = same_time(leaves_at, NULL, zone), returns_at = same_time(returns_at, NULL, zone)
FROM tour_zones tour WHERE orders.content_id = tour.content_id AND orders.kind = 'product';
UPDATE content SET start_at = same_time(start_at, NULL, tour.zone), end_at = same_time(end_at, NULL, tour.zone),
  zone = tour.zone
FROM tour_zones tour WHERE id = tour.content_id;
DROP TABLE tour_zones;
