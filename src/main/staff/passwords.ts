// Passwords of the staff wait for the cloud in the protected storage. The books and their copies hold only names.
import { randomUUID } from 'node:crypto';
import type { Secrets } from '#platform/secrets';

const PREFIX = 'staff.password.';

/** Answers its name, which is new each time. */
export async function keepStaffPassword(secrets: Secrets, password: string): Promise<string> {
  const name = PREFIX + randomUUID();
  await secrets.set(name, password);
  return name;
}

/** Restored books may hold any name, by which only a staff password may be read, no other secret. */
export const readStaffPassword = async (secrets: Secrets, name: string): Promise<string | null> =>
  name.startsWith(PREFIX) ? ((await secrets.get(name)) ?? null) : null;

export const keptStaffPasswords = async (secrets: Secrets): Promise<string[]> =>
  [...(await secrets.all()).keys()].filter((name) => name.startsWith(PREFIX));
