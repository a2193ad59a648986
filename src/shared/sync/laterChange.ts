// Of two changes of one person or role the later one holds, wherever it comes from first: every till and the service join what
// they have with what they are told, field by field.
import { parseJson } from '#basics/parseJson';
import type { ErpExecutor } from '../db/executor';
import { noted } from '../db/noted';
import { str } from '../records/values';
import { isPlainObject } from '../settings/merge';
import { STAFF_NOTES } from './cloudBooks';

/** Somebody of the staff, or a role. `times` is a JSON text that says when each field was changed. */
type Version<Value = unknown> = Readonly<Record<string, Value>>;
type Joined<Value> = Record<string, Value | string> & { times: string; last_updated: string };

/** `deleted` is 1 after a removal, and 0 from the next hire on. */
const FIELDS = ['name', 'phone', 'role', 'username', 'password', 'description', 'permissions', 'local_id', 'deleted'];

/** Empty where nothing tells it. Earlier versions noted only when any of the fields was changed. */
export function changedAt(version: Version, field: string): string {
  // A till has no phone number while nobody was in who may read it.
  if (field === 'phone' && version.phone === null) return '';
  const times = parseJson(str(version.times));
  // The rights of a person change with the role.
  const by = field === 'permissions' && 'role' in version ? 'role' : field;
  // They didn't note a hire either. An edit is none.
  const latest = field === 'deleted' && !version.deleted ? '' : version.last_updated;
  return str((isPlainObject(times) ? times[by] : undefined) ?? latest);
}

/** What holds of both. What is `told` without a time holds, too: only TAVO's own programs tell it. */
export function joinVersions<Value>(known: Version<Value>, told: Version<Value>): Joined<Value> {
  const joined: Record<string, Value> = { ...known };
  const times: Record<string, string> = {};
  for (const field of FIELDS) {
    const [value, before, since] = [told[field], changedAt(known, field), changedAt(told, field)];
    const isTold = value !== undefined && (!told.last_updated || since >= before);
    if (isTold) joined[field] = value;
    times[field] = (isTold && since) || before;
  }
  const [, last_updated = ''] = [known, told].map((version) => str(version.last_updated)).toSorted();
  return { ...joined, times: JSON.stringify(times), last_updated };
}

/** Whether a version has later changes than another. A password is here only until the service has it. */
export const isAheadOf = (version: Version, other: Version): boolean =>
  FIELDS.some((field) => (version[field] ?? null) !== null && changedAt(version, field) > changedAt(other, field));

/** How the keys in `app_kv` begin that say when somebody was removed. An older copy of the service may still have them. */
export const DISMISSED = `${STAFF_NOTES}dismissed.`;
/** By how many milliseconds the service's clock is ahead of this till's. */
export const CLOCK = `${STAFF_NOTES}clock`;

/** The time of a change that is made now: by the service's clock, and later than all that was heard of. */
export async function timeOfChange(exec: ErpExecutor): Promise<string> {
  const [latest] = await exec.query<{ at: string }>(
    `SELECT max(at) AS at FROM (SELECT last_updated AS at FROM shared_users UNION ALL SELECT last_updated FROM custom_roles
      UNION ALL SELECT value FROM app_kv WHERE key > '${DISMISSED}' AND key < '${DISMISSED}~' UNION ALL SELECT '')`,
  );
  const now = Date.now() + Number(await noted(exec, CLOCK));
  return new Date(Math.max(now, Date.parse(latest?.at ?? '') + 1 || 0)).toISOString();
}

/**
 * The name by which all tills know somebody from the hire on, whatever is edited. Two that hire the same person give the same one. It
 * tells only a remainder of the phone number, as not all who get it may read that.
 */
export const nameOfHired = (username: string, phone: string): string =>
  `${username.trim().toLowerCase()}.${Number(phone.replace(/\D/g, '')) % 9973}`;
