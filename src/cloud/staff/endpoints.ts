// The calls by which an owner's tills send staff and roles, and every till fetches them.
import { SEE_STAFF, isMet } from '#shared/permissions/needs';
import { changedAt } from '#shared/sync/laterChange';
import { OWNER_FIRST, STAFFED_PATH } from '#shared/sync/tillKey';
import { Refusal, listIn, pageAnswer, record, text, type CloudCall, type Endpoint } from '../endpoint';
import { shopAround } from '../tillKeys';
import { describeRole, rightsOfCaller, keepLogin, newPasswordOf, removeLogin } from './logins';
import { Roster, type Fields, type Kind, type Member } from './roster';

export const STAFF_ENDPOINTS: Endpoint[] = [
  ownersOnly('/api/sync/users-bulk', (roster, { users }) => eachOf(listIn(users), (user) => saveUser(roster, user))),
  ownersOnly('/api/sync/roles-bulk', (roster, { roles }) =>
    eachOf(listIn(roles), (role) => roster.save('roles', record(role)).id),
  ),
  ...(['users', 'roles'] as const).map((kind) =>
    ownersOnly(`/api/sync/${kind}-delete`, (roster, { ids, ...told }, now) =>
      eachOf(listIn(ids), (id) => {
        const last_updated = text(told.last_updated) || new Date(now).toISOString();
        const member = roster.save(kind, { ...told, id, last_updated }, 1);
        if (kind === 'users' && member.gone) removeLogin(roster.store, member.id);
        return member.id;
      }),
    ),
  ),
  list('/api/sync/users-changes', 'users', (roster, { id }) => describeRole(roster, id)),
  list('/api/roles', 'roles'),
  {
    method: 'GET',
    path: STAFFED_PATH,
    // A till whose key has ended asks before it lets another shop in.
    needs: 'anybody',
    run({ store, caller }) {
      const shop = shopAround(store, caller);
      if (shop === undefined) throw new Refusal(403, OWNER_FIRST);
      return { success: true, staffed: new Roster(store, shop).list('users').length > 0 };
    },
  },
];

const rosterOf = ({ store, shop }: CloudCall): Roster => new Roster(store, shop);

/** A till tells what the owner has changed there as soon as it can, whoever is signed in by then. */
function ownersOnly(path: string, run: (roster: Roster, body: Fields, now: number) => unknown): Endpoint {
  return {
    method: 'POST',
    path,
    needs: 'owner',
    orTill: true,
    run: (call) => run(rosterOf(call), call.body, call.now),
  };
}

function list(path: string, kind: Kind, more?: (roster: Roster, member: Member) => Fields): Endpoint {
  return {
    method: 'GET',
    path,
    needs: 'signedIn',
    orTill: true,
    run(call) {
      const roster = rosterOf(call);
      const { staffId, isTill } = call;
      const seesPhones = !isTill && isMet(SEE_STAFF, rightsOfCaller(call));
      const members = roster.list(kind).map((member) => ({
        ...{ permissions: null, ...member.fields, id: member.id },
        // A till keeps the number that it has when a row names none.
        ...(!seesPhones && member.id !== staffId && { phone: undefined }),
        ...more?.(roster, member),
      }));
      const gone = roster.list(kind, 1);
      return {
        ...pageAnswer(kind, members),
        // Whom a till knows and neither list has, an older copy of the service has lost.
        removed: gone.map(({ id }) => id),
        removed_at: Object.fromEntries(gone.map(({ id, fields }) => [id, changedAt(fields, 'deleted')])),
        // By this clock the tills date what the owner changes.
        now: call.now,
      };
    },
  };
}

async function saveUser(roster: Roster, sent: unknown): Promise<number> {
  const user = record(sent);
  const password = await newPasswordOf(roster, user);
  return roster.store.transaction(() => {
    const member = roster.save('users', user);
    if (!member.gone) keepLogin(roster, member, member.password ? password : undefined);
    return member.id;
  })();
}

/** One that is refused doesn't hold up the others. */
async function eachOf(all: readonly unknown[], take: (one: unknown) => number | Promise<number>): Promise<unknown> {
  const failedChunks: { index: number; error: string }[] = [];
  const insertedIds: (number | null)[] = [];
  for (const [index, one] of all.entries()) {
    try {
      insertedIds.push(await take(one));
    } catch (error) {
      if (!(error instanceof Refusal)) throw error;
      insertedIds.push(null);
      failedChunks.push({ index, error: error.message });
    }
  }
  return { success: failedChunks.length === 0, message: failedChunks[0]?.error, insertedIds, failedChunks };
}
