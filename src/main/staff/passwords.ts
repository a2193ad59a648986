// A password of the staff waits in the protected storage until the cloud has it. The books hold only its name there, so
// no backup and no copy of them can tell it.
import { randomUUID } from 'node:crypto';
import type { Secrets } from '#platform/secrets';

const PREFIX = 'staff.password.';

/** Answers its name, which is new each time. */
export async function keepStaffPassword(secrets: Secrets, password: string): Promise<string> {
  const name = PREFIX + randomUUID();
  await secrets.set(name, password);
  return name;
}

/**
 * The books may come from a restored backup and hold any name. Only a staff password may be read by it, no other
 * secret.
 */
export const readStaffPassword = async (secrets: Secrets, name: string): Promise<string | null> =>
  name.startsWith(PREFIX) ? ((await secrets.get(name)) ?? null) : null;

export const keptStaffPasswords = async (secrets: Secrets): Promise<string[]> =>
  [...(await secrets.all()).keys()].filter((name) => name.startsWith(PREFIX));
