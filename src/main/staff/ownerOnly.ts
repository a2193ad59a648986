// The cloud accepts staff changes from the owner alone. Changes wait here for the owner's next sync, and by then the
// cloud can't tell who made them, so this is checked when they are made.
import type { Secrets } from '#platform/secrets';
import { SESSION_SECRET, isStaff } from '#shared/permissions/signedIn';
import { isPlainObject } from '#shared/settings/merge';

/** A channel's handler that works only while the shop's owner is signed in. */
export const ownerOnly =
  <Sent>(secrets: Pick<Secrets, 'get'>, change: (sent: Sent) => Promise<void>) =>
  async (_caller: unknown, sent: Sent): Promise<void> => {
    const session: unknown = JSON.parse((await secrets.get(SESSION_SECRET)) ?? 'null');
    if (!isPlainObject(session) || !isPlainObject(session.user) || isStaff(session.user))
      throw new Error("Only the shop's owner can change users and roles. Ask the owner to sign in.");
    await change(sent);
  };
