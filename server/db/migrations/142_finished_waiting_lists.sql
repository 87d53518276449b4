-- Buyers with people on the waiting list can be refunded after the tour. Tours that were over before this rule stay settled.
UPDATE orders SET waiting = 0 WHERE waiting > 0 AND status = 'done';
