-- Venues of exhibitions and activities, for the map.
CREATE INDEX content_places ON content(lat, lng, place, address, city, power)
  WHERE public = 1 AND kind IN(2, 50) AND place <> '';
