-- A daily job deletes files that nothing refers to any more, see `removeForgottenFiles`.
ALTER TABLE files ADD COLUMN was_used INT NOT NULL DEFAULT 0; -- 1: the job has found something that refers to it
ALTER TABLE files ADD COLUMN unused_since INT; -- when the job first found nothing that refers to it
UPDATE files SET was_used = 1 WHERE key IN (SELECT key FROM shown_files);

CREATE INDEX dics_icon ON dics(icon) WHERE icon IS NOT NULL;
