-- Group tours and visa services, those that sell best first.
CREATE INDEX content_products ON content(public, sold DESC, id, kind) WHERE kind IN(11, 12);
