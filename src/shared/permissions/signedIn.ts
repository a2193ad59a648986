/** The name in the protected storage of the account that is signed in. */
export const SESSION_SECRET = 'account.session';

/** Only a member of the staff has an owner beside them. */
export const isStaff = (user: { tavo_owner_id?: unknown }): boolean =>
  user.tavo_owner_id !== undefined && user.tavo_owner_id !== null;
