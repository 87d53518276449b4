-- Current and upcoming activities, with all columns that filter or sort their lists.
DROP INDEX IF EXISTS content_activities;
CREATE INDEX activities_ahead ON content(end_at, start_at, city, lat, lng, cat_id, collects, data ->> 'tags', user_id)
  WHERE kind = 50 AND public = 1;

-- Guests of an activity, one row per ticket.
CREATE INDEX orders_guests ON orders(content_id, buyer_id, id) WHERE kind = 'signup';
CREATE INDEX chats_content ON chats(content_id) WHERE content_id IS NOT NULL;
