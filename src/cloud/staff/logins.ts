// The sign-ins of a shop's staff: a user name, a password and the tokens of their sign-ins.
import type { PermissionGrid } from '#shared/permissions/permissions';
import { BUILT_IN_ROLES } from '#shared/permissions/roles';
import { str } from '#shared/records/values';
import { changedAt } from '#shared/sync/laterChange';
import { Refusal, record, type CloudCall } from '../endpoint';
import { forgetTries } from '../guessing';
import { digest, hashPassword, isPassword, randomToken } from '../passwords';
import type { CloudStore } from '../store';
import { Roster, type Fields, type Member } from './roster';

/** The shortest password that the form for a new user accepts. */
const SHORTEST_STAFF_PASSWORD = 4;

export interface StaffLogin {
  /** Of the user's record. */
  id: number;
  shop: number;
  username: string;
  /** Its hash. Without one the user can't sign in. */
  password: string | null;
}

const keyOf = (username: unknown): string => str(username).trim().toLowerCase();

export const staffNamed = (store: CloudStore, username: string): StaffLogin | undefined =>
  store.prepare<[string], StaffLogin>('SELECT * FROM staff_logins WHERE username = ?').get(keyOf(username));

/** Whether somebody of a shop's staff signs in with this name, or ever did. */
export const isStaffName = (store: CloudStore, username: string): boolean =>
  store.prepare('SELECT 1 FROM staff_names WHERE username = ?').get(keyOf(username)) !== undefined;

export const staffOfToken = (store: CloudStore, token: string): StaffLogin | undefined =>
  store
    .prepare<[string], StaffLogin>(
      'SELECT staff_logins.* FROM staff_tokens JOIN staff_logins ON id = staff_id WHERE digest = ?',
    )
    .get(digest(token));

/** None for a user who was removed, or given another password, while the typed one was being checked. */
export function newStaffToken({ store, now }: CloudCall, { id, password }: StaffLogin): string | undefined {
  const token = randomToken();
  const { changes } = store
    .prepare('INSERT INTO staff_tokens SELECT ?, id, ? FROM staff_logins WHERE id = ? AND password = ?')
    .run(digest(token), now, id, password);
  return changes === 1 ? token : undefined;
}

/** The user of a sign-in's answer. */
export function describeStaff({ store }: CloudCall, { id, shop }: StaffLogin): Fields {
  const roster = new Roster(store, shop);
  const { name, username, phone } = fieldsOf(roster, id);
  const [first_name = '', ...rest] = str(name).split(/\s+/);
  return {
    id,
    username: str(username).trim(),
    first_name,
    last_name: rest.join(' '),
    phone: str(phone),
    active: 1,
    biller_id: shop,
    tavo_owner_id: shop,
    ...describeRole(roster, id),
  };
}

/** What a sign-in tells of the user's role. By the times a till knows whether what the owner has changed there is later. */
export function describeRole(roster: Roster, staffId: number) {
  const user = fieldsOf(roster, staffId);
  const role = customRoleOf(roster, user.role)?.fields ?? {};
  return {
    tavo_role: roleName(roster, str(user.role)),
    tavo_permissions: rightsOf(roster, staffId),
    tavo_changed: {
      login: changedAt(user, 'password'),
      role: changedAt(user, 'role'),
      rights: changedAt(role, 'permissions'),
    },
  };
}

const fieldsOf = (roster: Roster, id: number): Fields => roster.find('users', { id })?.fields ?? {};

/** What whoever calls may do. */
export const rightsOfCaller = ({ store, shop, staffId }: Caller): 'owner' | PermissionGrid =>
  staffId === undefined ? 'owner' : record(rightsOf(new Roster(store, shop), staffId));
type Caller = Pick<CloudCall, 'store' | 'shop' | 'staffId'>;

/** A role's rights go before those in the user's row, which a till may send that doesn't know of the change. */
function rightsOf(roster: Roster, staffId: number): unknown {
  const { role, permissions } = fieldsOf(roster, staffId);
  return customRoleOf(roster, role)?.fields.permissions ?? permissions ?? null;
}

/** The shop's own role that users name by this id. None has that of a built-in one. */
const customRoleOf = (roster: Roster, localId: unknown): Member | undefined =>
  localId && !BUILT_IN_ROLES.some(({ id }) => id === localId)
    ? roster.list('roles').find(({ fields }) => fields.local_id === localId)
    : undefined;

function roleName(roster: Roster, role: string): string | null {
  const custom = customRoleOf(roster, role);
  const name = BUILT_IN_ROLES.find(({ id }) => id === role)?.name ?? str(custom?.fields.name);
  // Until the role itself has arrived, its id would tell nobody anything.
  return name || (/^role_/.test(role) ? null : role);
}

type NewPassword = { hash: string } | 'too short';

/** None when the user keeps the password that they have. */
export async function newPasswordOf(
  roster: Roster,
  { password: typed, ...user }: Fields,
): Promise<NewPassword | undefined> {
  const password = str(typed);
  if (password === '') return undefined;
  if (password.length < SHORTEST_STAFF_PASSWORD) return 'too short';
  const member = roster.find('users', user);
  const known = roster.store
    .prepare<[number], StaffLogin>('SELECT * FROM staff_logins WHERE id = ?')
    .get(member?.id ?? 0);
  if (known?.password && (await isPassword(password, known.password))) return undefined;
  return { hash: await hashPassword(password) };
}

/** A new password ends the user's sign-ins. */
export function keepLogin({ store, shop }: Roster, { id, fields }: Member, password: NewPassword | undefined): void {
  const username = keyOf(fields.username);
  if (username === '') throw new Refusal(422, 'Username is required');
  // The other one may have the same name, too.
  const who = [fields.name, fields.phone].map(str).filter(Boolean).join(', ') || 'this user';
  if (isTaken(store, shop, username, id))
    throw new Refusal(422, `The username “${username}” is already taken. Give ${who} another.`);
  if (password === 'too short') throw new Refusal(422, `Minimum ${SHORTEST_STAFF_PASSWORD} characters`);
  store
    .prepare(
      `INSERT INTO staff_logins (id, shop, username, password) VALUES (?, ?, ?, ?)
        ON CONFLICT (id) DO UPDATE SET username = excluded.username, password = coalesce(excluded.password, password)`,
    )
    .run(id, shop, username, password?.hash ?? null);
  store.prepare('INSERT OR IGNORE INTO staff_names VALUES (?, ?)').run(username, shop);
  if (!password) return;
  store.prepare('DELETE FROM staff_tokens WHERE staff_id = ?').run(id);
  forgetTries(store, { whose: 'staff', id });
}

/** The user's tokens go with it. */
export const removeLogin = (store: CloudStore, id: number): void =>
  void store.prepare('DELETE FROM staff_logins WHERE id = ?').run(id);

/** A sign-in names no shop, so a name is taken by the staff and the owners of all of them. */
function isTaken(store: CloudStore, shop: number, username: string, ownId: number): boolean {
  const owners = store.prepare<[], { username: string; email: string }>('SELECT username, email FROM accounts').all();
  if (owners.some((owner) => [owner.username, owner.email].map(keyOf).includes(username))) return true;
  return (
    store.prepare('SELECT 1 FROM staff_names WHERE username = ? AND shop <> ?').get(username, shop) !== undefined ||
    store.prepare('SELECT 1 FROM staff_logins WHERE username = ? AND id <> ?').get(username, ownId) !== undefined
  );
}
