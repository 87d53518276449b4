/** The server's message about a deleted account. The other phones of its user recognise the deletion by it. */
export const ACCOUNT_DELETED = '该用户已注销'
