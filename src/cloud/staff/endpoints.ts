// The calls by which an owner's tills send staff and roles, and every till fetches them.
import { str } from '#shared/records/values';
import { isPlainObject } from '#shared/settings/merge';
import { eachOf, listIn, outcomeOf, type Batch } from '../books/batches';
import { booksOf, type Books, type Fields, type Row } from '../books/books';
import { withFields, type Arrival, type Kind } from '../books/kind';
import { listEndpoint } from '../books/pages';
import { remove, save, show } from '../books/records';
import { Refusal, record, type CloudCall, type Endpoint } from '../endpoint';
import { customRoleOf, describeRole, keepLogin, newPasswordOf, removeLogin, type NewPassword } from './logins';

const withPermissions = (row: Row, { sent }: Arrival): Row =>
  'permissions' in sent
    ? withFields(row, { permissions: isPlainObject(sent.permissions) ? sent.permissions : null })
    : row;

const WITH_RIGHTS = {
  outsideFeed: true,
  complete: withPermissions,
  show: (_books: Books, { fields }: Row) => ({ permissions: fields.permissions ?? null }),
};

const USERS: Kind = {
  ...WITH_RIGHTS,
  name: 'users',
  needs: ['name'],
  removed: removeLogin,
  show: (books, row) => ({ ...WITH_RIGHTS.show(books, row), ...describeRole(books, row.id) }),
};
const ROLES: Kind = { ...WITH_RIGHTS, name: 'roles', needs: ['name'] };

export const STAFF_ENDPOINTS: Endpoint[] = [
  ownersOnly('/api/sync/users-bulk', saveUsers),
  ownersOnly('/api/sync/roles-bulk', (books, { body }) =>
    answerOf(eachOf(books, listIn(body.roles).map(record), (role) => saveRole(books, role))),
  ),
  ...[USERS, ROLES].map((kind) =>
    ownersOnly(`/api/sync/${kind.name}-delete`, (books, { body }) => removeAll(books, kind, body.ids)),
  ),
  list('/api/sync/users-changes', USERS),
  list('/api/roles', ROLES),
];

function ownersOnly(path: string, run: (books: Books, call: CloudCall) => unknown): Endpoint {
  return {
    method: 'POST',
    path,
    needsAccount: true,
    run(call) {
      if (call.staffId !== undefined)
        throw new Refusal(403, "Only the shop's owner can change users and roles. Ask the owner to sign in.");
      return run(booksOf(call), call);
    },
  };
}

function list(path: string, kind: Kind): Endpoint {
  return listEndpoint({ path, list: kind.name, key: kind.name, show: (books, row) => show(books, kind, row) });
}

async function saveUsers(books: Books, { body }: CloudCall): Promise<unknown> {
  const users: { user: Fields; password: NewPassword | undefined }[] = [];
  // The password is taken out first, since a digest of the whole record is stored and would help to guess it.
  for (const { password, ...user } of listIn(body.users).map(record))
    users.push({ user, password: await newPasswordOf(books, user, str(password)) });
  const batch = eachOf(books, users, ({ user, password }) => {
    const row = save(books, USERS, user);
    if (!row.gone) keepLogin(books, row, password);
    return row;
  });
  return answerOf(batch);
}

/** After its books were emptied, a till still has its roles in its settings and may send one as new. */
const saveRole = (books: Books, role: Fields): Row =>
  save(books, ROLES, { ...role, id: role.id ?? customRoleOf(books, role.local_id)?.id });

function removeAll(books: Books, kind: Kind, ids: unknown): unknown {
  const batch = eachOf(books, listIn(ids), (id) => remove(books, kind, books.issued(kind.name, id)));
  return { ...outcomeOf(batch), failedChunks: batch.failed };
}

const answerOf = (batch: Batch<Row>) => ({
  ...outcomeOf(batch),
  insertedIds: batch.results.map((row) => row?.id ?? null),
  failedChunks: batch.failed,
});
