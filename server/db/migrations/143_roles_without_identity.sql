-- A role requires a verified identity. Earlier versions left the role when the identity was revoked.
UPDATE applications SET status = 3, reason = '实名认证已失效，请重新认证'
WHERE kind = 'js' AND status = 2
  AND EXISTS(SELECT 1 FROM applications gr WHERE gr.user_id = applications.user_id AND gr.kind = 'gr')
  AND NOT EXISTS(SELECT 1 FROM applications gr WHERE gr.user_id = applications.user_id AND gr.kind = 'gr' AND gr.status = 2);
