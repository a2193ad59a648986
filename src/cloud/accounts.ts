import { LOGOUT_PATH } from '#shared/sync/tillKey';
import { billerOf } from './biller';
import { booksOf, isBegun } from './books/log';
import { Refusal, record, text, type Account, type Bearer, type CloudCall, type Endpoint } from './endpoint';
import { readGoogleIdentity } from './googleIdentity';
import { countTry, forgetTries, tillOf } from './guessing';
import { SHORTEST_PASSWORD, digest, hashStrangersPassword, isPassword, randomToken } from './passwords';
import { awaitCode, useTypedCode } from './registrations';
import { describeStaff, isStaffName, newStaffToken, staffNamed, staffOfToken, type StaffLogin } from './staff/logins';
import type { CloudStore } from './store';
import { shopOfTill } from './tillKeys';

/** Letters of all details together. Anybody on this computer can register, and the service keeps it for a while. */
const LONGEST_REGISTRATION = 2000;

/** How long each step of a new shop's set-up takes. */
const SETUP_STEP_MS = 600;
const SETUP_STEPS = 4;

type UniqueColumn = 'username' | 'email' | 'phone';
type Names = Pick<Account, UniqueColumn>;
/** People sign in with either, so nobody may take another account's e-mail address as a user name. */
const SIGN_IN_NAMES: UniqueColumn[] = ['username', 'email'];

export const ACCOUNT_ENDPOINTS: Endpoint[] = [
  { method: 'POST', path: '/api/signup', needs: 'anybody', run: signUp },
  { method: 'POST', path: '/api/validate-otp', needs: 'anybody', run: validateCode },
  { method: 'GET', path: '/api/deploy-status/:saleId', needs: 'anybody', run: readSetUp },
  { method: 'POST', path: '/api/login', needs: 'anybody', run: logIn },
  { method: 'POST', path: '/api/google-login', needs: 'anybody', run: logInWithGoogle },
  { method: 'POST', path: '/api/forgot-password', needs: 'anybody', run: refuseReset },
  { method: 'POST', path: LOGOUT_PATH, needs: 'signedIn', run: logOut },
];

const HAS_STAFF =
  'This shop has staff, so no other one is let in here. Sign in, or use TAVO with another user account of this computer.';

async function signUp(call: CloudCall): Promise<unknown> {
  const { body, store, isWithin } = call;
  // An account that never comes in would only keep its names from those who are hired later.
  if (isWithin && store.prepare('SELECT 1 FROM staff_logins').get()) throw new Refusal(403, HAS_STAFF);
  const data = record(body.data);
  const name = text(data.name);
  const company = text(data.company);
  const phone = text(data.phone);
  const email = text(data.email);
  const username = text(data.username);
  const password = passwordIn(data);
  const names = { username, email, phone };
  const errors: Record<string, string> = takenNames(call, names);
  if (!name) errors.name = 'Owner / business name is required';
  if (!company) errors.company = 'Company name is required';
  if (!phone) errors.phone = 'Please enter a valid phone number';
  if (!email || !username) errors.email = 'Enter a valid email address';
  if (password.length < SHORTEST_PASSWORD) errors.password = `Minimum ${SHORTEST_PASSWORD} characters`;
  if (Object.keys(errors).length > 0) throw new Refusal(422, 'Some details need another look.', errors);
  if (JSON.stringify([names, name, company]).length > LONGEST_REGISTRATION)
    throw new Refusal(422, 'These details are too long. Shorten the names, and try again.');
  const google = data.google_hash ? await readGoogleIdentity(text(data.google_hash)) : undefined;
  const google_id = google && google.email === email ? google.id : null;
  const registration = { ...names, name, company, password: await hashStrangersPassword(password), google_id };

  const { id, code, key } = awaitCode(call, registration);
  // Nothing that the caller wrote belongs in it: anybody on this computer can call, and could write a false sentence.
  call.tellOwner('Your TAVO code', `${code} is your code. It works for 10 minutes.`);
  const where = call.isWithin
    ? 'The code is on this computer: in a notification, and in the terminal that TAVO runs in.'
    : "The code is in the terminal of TAVO's service, on the computer that runs it.";
  const replaces = ' Once you type it, an earlier account with this phone number, which has no books yet, is removed.';
  const isCorrection = accountsOf(call).some((other) => givesWay(call, other, names));
  return { success: true, id, registration_key: key, message: isCorrection ? where + replaces : where };
}

function validateCode(call: CloudCall): unknown {
  const { store, now, body } = call;
  const { otp_code, registration_key } = record(body.data);
  const registration = useTypedCode(call, { code: text(otp_code), key: text(registration_key) });
  // Another registration with the same address may have been confirmed meanwhile.
  const [taken] = Object.values(takenNames(call, registration));
  if (taken) throw new Refusal(422, taken);
  store.transaction(() => {
    for (const other of accountsOf(call))
      if (givesWay(call, other, registration)) store.prepare('DELETE FROM accounts WHERE id = ?').run(other.id);
    store
      .prepare(
        `INSERT INTO accounts
            (id, username, email, phone, name, company, password, google_id, verified_at, created_at, last_login_at)
          VALUES (:id, :username, :email, :phone, :name, :company, :password, :google_id, :now, :now, :now)`,
      )
      .run({ ...registration, now });
  })();
  const { id } = registration;
  return {
    success: true,
    message: 'Welcome to TAVO.',
    token: newToken(call, id),
    user_data: describe(accountById(call, id)),
    client_id: id,
    customer_id: id,
    sale_id: id,
    deploy_completed: false,
    menu_sync_pending: false,
    sync_additions: booksOf(store, id),
  };
}

/** Why an account can't have these names, for the boxes of the form. */
function takenNames(call: CloudCall, names: Names): Record<string, string> {
  const { username, email, phone } = names;
  const others = accountsOf(call).filter((other) => !givesWay(call, other, names));
  const isTaken = (columns: UniqueColumn[], value: string): boolean =>
    others.some((other) => columns.some((column) => isSameName(other[column], value)));
  const errors: Record<string, string> = {};
  if (isTaken(['phone'], phone)) errors.phone = 'This phone number already has an account. Sign in instead.';
  if (isTaken(SIGN_IN_NAMES, username) || isStaffName(call.store, username))
    errors.email = `Another account is already called "${username}". Use an email address that starts differently.`;
  if (isTaken(SIGN_IN_NAMES, email) || isStaffName(call.store, email))
    errors.email = 'This email already has an account. Sign in instead.';
  return errors;
}

/**
 * Who mistyped their e-mail address signs out, and registers again with the same phone number. The first account gives way,
 * if nobody has used it. With the same address nobody can take it over: tills would take them for the owner.
 */
const givesWay = ({ store }: CloudCall, other: Account, { email, phone }: Names): boolean =>
  isSameName(other.phone, phone) &&
  !isSameName(other.email, email) &&
  other.last_login_at === other.verified_at &&
  // While its owner works on, a till may hold what it hasn't sent yet.
  !store.prepare('SELECT 1 FROM tokens WHERE account_id = ?').get(other.id) &&
  // Nor may the staff take the place of the owner.
  !store.prepare('SELECT 1 FROM staff_names WHERE shop = ?').get(other.id) &&
  !isBegun(store, other.id);

function readSetUp(call: CloudCall): unknown {
  const account = accountById(call, Number(call.params.saleId));
  const step = Math.min(SETUP_STEPS, Math.floor((call.now - (account.verified_at ?? call.now)) / SETUP_STEP_MS));
  return { step, completed: step === SETUP_STEPS };
}

async function logIn(call: CloudCall): Promise<unknown> {
  const found = accountNamed(call.store, text(call.body.username));
  if (!found) return logInStaff(call, staffNamed(call.store, text(call.body.username)));
  const login = { whose: 'owner', id: found.id, till: tillOf(call, found.id) } as const;
  countTry(call, login);
  if (!(await isPassword(passwordIn(call.body), found.password))) refuseLogin();
  forgetTries(call.store, login);
  return signedIn(call, found);
}

async function logInStaff(call: CloudCall, staff: StaffLogin | undefined): Promise<unknown> {
  if (!staff?.password) refuseLogin();
  const login = { whose: 'staff', id: staff.id, till: tillOf(call, staff.shop) } as const;
  countTry(call, login);
  if (!(await isPassword(passwordIn(call.body), staff.password))) refuseLogin();
  const token = newStaffToken(call, staff) ?? refuseLogin();
  forgetTries(call.store, login);
  const shop = accountById(call, staff.shop);
  const ofShop = { company: shop.company, tavo_owner_username: shop.username, tavo_owner_email: shop.email };
  return welcome(call, shop, { ...describeStaff(call, staff), ...ofShop }, token);
}

function logOut({ store, caller }: CloudCall): unknown {
  for (const table of ['tokens', 'staff_tokens']) store.prepare(`DELETE FROM ${table} WHERE digest = ?`).run(caller);
  return { success: true };
}

function refuseLogin(): never {
  throw new Refusal(401, 'Login failed. Please check your username and password.');
}

async function logInWithGoogle(call: CloudCall): Promise<unknown> {
  const { id, email } = await readGoogleIdentity(text(call.body.id_token));
  const found = call.store
    .prepare<[string, string], Account>('SELECT * FROM accounts WHERE google_id = ? OR email = ?')
    .get(id, email);
  if (!found) throw new Refusal(404, 'No account found for this Google identity.');
  call.store.prepare('UPDATE accounts SET google_id = ? WHERE id = ?').run(id, found.id);
  return signedIn(call, found);
}

/** This service can send no e-mail. It only reaches whoever sits at the computer, and that may be anybody. */
function refuseReset(): never {
  throw new Refusal(
    403,
    `No email can be sent: a computer of your shop keeps its accounts. On the one that runs TAVO's service, run ` +
      `"npm run reset-password" in TAVO's folder.`,
  );
}

function signedIn(call: CloudCall, account: Account): unknown {
  call.store.prepare('UPDATE accounts SET last_login_at = ? WHERE id = ?').run(call.now, account.id);
  return welcome(call, account, describe(accountById(call, account.id)), newToken(call, account.id));
}

function welcome({ store }: CloudCall, account: Account, user: unknown, token: string): unknown {
  return {
    success: true,
    user,
    token,
    client_id: account.id,
    biller: billerOf(store, account),
    message: 'Signed in.',
    sync_additions: booksOf(store, account.id),
  };
}

function describe(account: Account): unknown {
  const [first_name = '', ...rest] = account.name.split(/\s+/);
  const seconds = (time: number | null): string | null => (time === null ? null : String(Math.floor(time / 1000)));
  return {
    id: account.id,
    username: account.username,
    first_name,
    last_name: rest.join(' '),
    email: account.email,
    phone: account.phone,
    company: account.company,
    group_id: 1,
    active: 1,
    created_on: seconds(account.created_at),
    last_login: seconds(account.last_login_at),
    biller_id: account.id,
    view_right: 1,
    edit_right: 1,
    allow_discount: 1,
    show_cost: 1,
    show_price: 1,
    dashboard_right: 1,
  };
}

/** As it was typed: spaces at its ends count. */
const passwordIn = ({ password }: Record<string, unknown>): string => (typeof password === 'string' ? password : '');

/** Whose token it is: an owner's, that of one of an owner's staff, a till's, or nobody's. */
export function bearerOf(store: CloudStore, token: string): Bearer {
  const caller = digest(token);
  const owner = store
    .prepare<[string], Account>(
      'SELECT accounts.* FROM tokens JOIN accounts ON accounts.id = tokens.account_id WHERE tokens.digest = ?',
    )
    .get(caller);
  const staff = owner ? undefined : staffOfToken(store, token);
  const tillsShop = owner || staff ? undefined : shopOfTill(store, caller);
  const shop = owner?.id ?? staff?.shop ?? tillsShop ?? 0;
  const account = owner ?? (shop ? accountById({ store }, shop) : undefined);
  return { account, shop, staffId: staff?.id, isTill: tillsShop !== undefined, caller };
}

/** The account of a user name or an e-mail address. */
export function accountNamed(store: CloudStore, name: string): Account | undefined {
  return store
    .prepare<[string, string], Account>('SELECT * FROM accounts WHERE username = ? OR email = ?')
    .get(name, name);
}

function accountById({ store }: Pick<CloudCall, 'store'>, id: number): Account {
  const account = store.prepare<[number], Account>('SELECT * FROM accounts WHERE id = ?').get(id);
  if (!account) throw new Refusal(404, 'There is no such account.');
  return account;
}

const accountsOf = ({ store }: CloudCall): Account[] => store.prepare<[], Account>('SELECT * FROM accounts').all();

/** Also folds letters that SQLite doesn't, as the screens do when they tell owners apart. */
const isSameName = (one: string, other: string): boolean => one.toLowerCase() === other.toLowerCase();

function newToken({ store, now }: CloudCall, accountId: number): string {
  const token = randomToken();
  store
    .prepare('INSERT INTO tokens (digest, account_id, created_at) VALUES (?, ?, ?)')
    .run(digest(token), accountId, now);
  return token;
}
