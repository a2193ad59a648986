// The shop as its bills name it. Its phone and e-mail are apart from those that its owner signs in with.
import { Refusal, pageAnswer, text, type Account, type CloudCall, type Endpoint } from './endpoint';
import type { CloudStore } from './store';

interface StoredBiller {
  name: string;
  address: string;
  phone: string;
  email: string;
  /** When it last changed, in microseconds. */
  clock: number;
}

export const BILLER_ENDPOINTS: Endpoint[] = [
  { method: 'GET', path: '/api/billers', needs: 'signedIn', run: listBillers },
  { method: 'PUT', path: '/api/billers/:id', needs: ['grow.view', 'settings.edit'], run: updateBiller },
];

/** A shop is its only biller, under the id of its account. */
export function billerOf(store: CloudStore, account: Account) {
  const { clock, ...details } = storedBiller(store, account);
  const stamp = stampOf(clock);
  return { id: account.id, ...details, updated_at: stamp, last_updated: stamp };
}

function listBillers({ store, account, query }: CloudCall): unknown {
  const billers = account ? [billerOf(store, account)] : [];
  const since = query.get('since') ?? '';
  return pageAnswer(
    'billers',
    billers.filter(({ updated_at }) => updated_at > since),
  );
}

/** In letters. They are part of each session, which every page stores. */
const LONGEST_DETAILS = 10_000;

function updateBiller(call: CloudCall): unknown {
  const { store, account, params, body, now } = call;
  if (!account || params.id !== String(account.id)) throw new Refusal(404, 'There is no such business.');
  const before = storedBiller(store, account);
  const next = (field: Exclude<keyof StoredBiller, 'clock'>) => (field in body ? text(body[field]) : before[field]);
  const details = [next('name'), next('address'), next('phone'), next('email')];
  if (details.join('').length > LONGEST_DETAILS) throw new Refusal(422, 'That is too long. Shorten it, then save.');
  // Later than the change before, even if the clock was put back. Otherwise no till would fetch this one.
  const clock = Math.max(before.clock + 1, Math.floor(now) * 1000);
  store
    .prepare(
      'INSERT OR REPLACE INTO billers (account_id, name, address, phone, email, clock) VALUES (?, ?, ?, ?, ?, ?)',
    )
    .run(account.id, ...details, clock);
  return { success: true, message: 'Saved.' };
}

/** Until the profile is saved for the first time, this is what was typed at registration. */
function storedBiller(store: CloudStore, { id, company, phone, email, created_at }: Account): StoredBiller {
  const saved = store
    .prepare<[number], StoredBiller>('SELECT name, address, phone, email, clock FROM billers WHERE account_id = ?')
    .get(id);
  return saved ?? { name: company, address: '', phone, email, clock: created_at * 1000 };
}

function stampOf(microseconds: number): string {
  const second = new Date(Math.floor(microseconds / 1000)).toISOString().slice(0, 19).replace('T', ' ');
  return `${second}.${String(microseconds % 1_000_000).padStart(6, '0')}`;
}
