/** The name under which the protected storage keeps the signed-in account. */
export const SESSION_SECRET = 'account.session';

/** Whether a user is a staff member. Only these have an owner's id. */
export const isStaff = (user: { tavo_owner_id?: unknown }): boolean =>
  user.tavo_owner_id !== undefined && user.tavo_owner_id !== null;
