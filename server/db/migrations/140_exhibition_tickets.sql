-- Tickets for exhibitions are valid once on each day: their orders stay open.
ALTER TABLE orders ADD COLUMN used_at INT; -- latest check-in of such a ticket
-- Hidden in the wallet. The list of bookings has a flag of its own, `buyer_hid`.
ALTER TABLE orders ADD COLUMN ticket_hid INT NOT NULL DEFAULT 0;

-- One order for each visitor. The trigger adds the new ones to `sold`, where they are counted already.
CREATE TEMP TABLE split AS SELECT id, content_id, people, json_array_length(people) AS visitors
  FROM orders WHERE kind = 'ticket' AND json_array_length(people) > 1;
INSERT INTO orders(no, kind, buyer_id, seller_id, content_id, title, qty, unit, total, status, people, contact,
    buyer_hid, seller_hid, created_at, changed_at, moved, buyer_gone)
  SELECT CAST(100000000000000 + abs(random() % 900000000000000) AS TEXT), o.kind, o.buyer_id, o.seller_id, o.content_id,
    o.title, 1, o.unit, o.unit, o.status, json_array(json(person.value)), person.value,
    o.buyer_hid, o.seller_hid, o.created_at, o.changed_at, o.moved, o.buyer_gone
  FROM split s JOIN orders o ON o.id = s.id JOIN json_each(s.people) person ON person.key > 0;
UPDATE content SET sold = sold - (SELECT sum(visitors - 1) FROM split WHERE content_id = content.id)
  WHERE id IN (SELECT content_id FROM split);
UPDATE orders SET qty = 1, total = unit, people = json_array(json(people -> 0)), contact = people -> 0
  WHERE id IN (SELECT id FROM split);
DROP TABLE split;

-- Tickets for past exhibitions would fill the wallet with "已过期".
UPDATE orders SET ticket_hid = 1 WHERE kind = 'ticket'
  AND content_id IN (SELECT id FROM content WHERE end_at < unixepoch() * 1000);
