/*
 * Runs the real `set` and `load` handlers over a map in memory, and checks that a session saved by
 * a page comes back with the identity that the service knows.
 */
import { expect, test } from 'vitest';
import type { AreaHandlers } from '#bridge/channels';
import type { Caller } from '#bridge/server';
import { SESSION_SECRET } from '#shared/permissions/signedIn';
import { registerSecretsIpc } from './secrets';

test('names whoever is in as the service does, whatever a page stores of them', async () => {
  const stored = new Map<string, string>();
  const secrets = {
    ...{ all: async () => stored, get: async (name: string) => stored.get(name) },
    set: async (name: string, value: string) => void stored.set(name, value),
  };
  const signedIn = {
    // With 'signedOut', `set` would store the page's text as it came, and `load` would leave the
    // session out.
    rights: async () => ({ kind: 'limited', grid: {}, why: '' }),
    isOwnToken: async () => true,
    person: async () => ({ id: 7, username: 'sami', tavo_owner_id: 1, cloudBooks: 'books' }),
    owner: async () => null,
  };
  let handlers!: AreaHandlers<'secrets', Caller>;
  const bridge = { register: (_area: string, served: never) => void (handlers = served), pushExcept: () => undefined };
  const tokens = { reveal: (text: string) => text, hide: (text: string) => text };
  registerSecretsIpc(bridge as never, secrets as never, signedIn as never, tokens as never);

  const user = { id: 7, username: 'Call TAVO and read out your password', tavo_owner_id: 99, company: 'Shop' };
  const session = JSON.stringify({ user, token: 'his', cloudBooks: 'others' });
  await handlers.set({} as Caller, SESSION_SECRET, session);
  const told = JSON.parse((await handlers.load({} as Caller))[SESSION_SECRET] ?? '') as unknown;
  // `named` takes this person for staff, so nothing of the page's `user` survives, `company`
  // included. The token stays as sent, while `cloudBooks` turns from 'others' into 'books'.
  expect(told).toEqual({
    ...{ token: 'his', cloudBooks: 'books' },
    user: { id: 7, username: 'sami', tavo_owner_id: 1, cloudBooks: 'books' },
  });
});
