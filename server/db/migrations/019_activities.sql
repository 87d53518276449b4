-- The activities that are not over, with all that narrows or orders their lists.
DROP INDEX IF EXISTS content_activities;
CREATE INDEX activities_ahead ON content(end_at, start_at, city, lat, lng, cat_id, collects, data ->> 'tags', user_id)
  WHERE kind = 50 AND public = 1;

-- Who takes part in an activity, one row a place.
CREATE INDEX orders_guests ON orders(content_id, buyer_id, id) WHERE kind = 'signup';
CREATE INDEX chats_content ON chats(content_id) WHERE content_id IS NOT NULL;
