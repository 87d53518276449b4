-- IPv6 addresses count by their network, see clientAddress.ts.
INSERT OR REPLACE INTO own_addresses SELECT user_id, network_of(ip), at FROM own_addresses ORDER BY at;
DELETE FROM own_addresses WHERE ip <> network_of(ip);
