/*
 * Feeds `readOwnRole` canned staff lists and compares the role it reads from each, for the user
 * with id 7.
 */
import { expect, it, vi } from 'vitest';
import { readOwnRole } from './ownRole';

const SELLS = { sale: { view: true } };
/**
 * Differs from `SELLS`, so the first case shows that `tavo_permissions` wins over `permissions`.
 */
const LOOKS = { items: { view: true } };
const BILAL = { id: 7, role: 'cashier', permissions: SELLS };

// Without a `tavo_role`, the name comes from the built-in roles: `cashier` gives "Cashier", while
// `role_1` matches none and leaves the name out.
it.each<[string, unknown, unknown]>([
  [
    'tells a role as a sign-in would',
    { users: [{ ...BILAL, tavo_role: 'Till', tavo_permissions: LOOKS }] },
    { tavo_role: 'Till', tavo_permissions: LOOKS },
  ],
  [
    'lists rights and the id of a role',
    { users: [{ ...BILAL, id: '7' }] },
    { tavo_role: 'Cashier', tavo_permissions: SELLS },
  ],
  ["doesn't name a role of the shop's own", { users: [{ ...BILAL, role: 'role_1' }] }, { tavo_permissions: SELLS }],
  ['lists no rights', { users: [{ ...BILAL, permissions: null }] }, undefined],
  ['lists only others', { users: [{ ...BILAL, id: 8 }] }, undefined],
  ['lists no staff', { success: true }, undefined],
])('a service that %s', async (_service, answer, role) => {
  expect(await readOwnRole({ request: async () => answer, failed: vi.fn() }, 7)).toEqual(role);
});
