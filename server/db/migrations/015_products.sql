-- Group tours and visa services, best sellers first.
CREATE INDEX content_products ON content(public, sold DESC, id, kind) WHERE kind IN(11, 12);
