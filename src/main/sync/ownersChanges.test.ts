import { expect, test, vi } from 'vitest';
import { ApiError } from '#shared/apiError';
import { resolveRole } from '#shared/permissions/roles';
import { PASSWORD_CHANGED } from '#shared/permissions/signedIn';
import { createTestClock } from '../clock/testClock';
import type { Rights } from '../staff/signedIn';
import { followOwnersChanges } from './ownersChanges';

test('what the owner has changed is told with the key of the till while nobody is in', async () => {
  const [clock, tellStaff] = [createTestClock(0), vi.fn(async () => undefined)];
  await followOwnersChanges({
    sync: { engine: { onPullCompleted: () => undefined }, onSignInEnded: () => undefined, tellStaff },
    secrets: { get: async () => JSON.stringify({ books: 'key' }) },
    signedIn: { userId: async () => undefined, cloudBooks: async () => 'books' },
    deployment: { apiBaseUrl: 'http://service', apiKey: '' },
    clock,
  } as never);
  // Nothing is told at the start, only when the interval has passed.
  await clock.advance(60_000);
  const session = { token: 'key', cloudBooks: 'books', baseUrl: 'http://service', apiKey: '' };
  await vi.waitFor(() => expect(tellStaff).toHaveBeenCalledWith(session));
});

test('a till that nobody syncs hears at its start, and within a minute, of a new role, and of a dismissal', async () => {
  const clock = createTestClock(0);
  const session = JSON.stringify({ token: 'own', user: { id: 7 } });
  // The id has to be that of the signed-in user, 7, for this row to be taken as their own role.
  const askService = vi.fn(async (): Promise<unknown> => ({
    users: [{ id: 7, permissions: { sale: { view: true } } }],
  }));
  const [takeRights, signOut, forgetUntold] = [vi.fn(), vi.fn(async () => undefined), vi.fn(async () => undefined)];
  let rights: Rights = { kind: 'limited', grid: resolveRole('manager').permissions, why: '' };
  await followOwnersChanges({
    bridge: { push: () => undefined },
    sync: {
      engine: { onPullCompleted: () => undefined, clearSession: () => undefined },
      onSignInEnded: () => undefined,
    },
    secrets: { get: async () => session, edit: async () => undefined },
    signedIn: {
      userId: async () => 7,
      rights: async () => rights,
      cloudBooks: async () => 'books',
      isOwnToken: async (token: string) => token === 'own',
      takeRights,
    },
    tokens: { own: async () => 'own' },
    signOut,
    staff: { forgetUntold },
    askService,
    clock,
    log: { warn: () => undefined },
  } as never);
  // No time has passed yet: the promise that was awaited above includes the first question to the
  // service.
  expect(takeRights).toHaveBeenCalledWith(7, { tavo_permissions: { sale: { view: true } } });
  await clock.advance(60_000);
  await vi.waitFor(() => expect(takeRights).toHaveBeenCalledTimes(2));
  // Without a network everybody goes on.
  askService.mockRejectedValue(new ApiError('No answer', 0));
  // An error with status 0 isn't a 401, so it ends no sign-in.
  await clock.advance(60_000);
  expect(signOut).not.toHaveBeenCalled();

  // With limited rights a 401 ends the sign-in whatever its message says.
  askService.mockRejectedValue(new ApiError('Please sign in again.', 401));
  await clock.advance(60_000);
  await vi.waitFor(() => expect(signOut).toHaveBeenCalledOnce());

  // The service may have lost the owner's sign-in, so they go on selling.
  rights = { kind: 'owner' };
  await clock.advance(60_000);
  // The count of 1 is the sign-out from before. For the owner a 401 with another message changes
  // nothing.
  expect([signOut.mock.calls.length, forgetUntold.mock.calls.length]).toEqual([1, 0]);
  // This message ends the owner's sign-in too, and only then is `forgetUntold` called, so its
  // single call belongs to this last round.
  askService.mockRejectedValue(new ApiError(PASSWORD_CHANGED, 401));
  await clock.advance(60_000);
  await vi.waitFor(() => expect(signOut).toHaveBeenCalledTimes(2));
  expect(forgetUntold).toHaveBeenCalledOnce();
});
