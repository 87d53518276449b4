-- Tours and visa services in the order of their lists, which skip departed tours.
DROP INDEX content_products;
CREATE INDEX products_sold ON content(public, sold DESC, id, kind, start_at) WHERE kind IN(11, 12);
CREATE INDEX products_newest ON content(public, kind, published_at, id, start_at) WHERE kind IN(11, 12);
