/*
 * Checks which role gets which page, and which keys share one. The tests call renderRoute directly
 * and look at the returned element's props and key; nothing is rendered.
 */
import { expect, it } from 'vitest';
import type { NavKey } from '#data/navigation/nav';
import { can } from '#shared/permissions/permissions';
import { resolveRole } from '#shared/permissions/roles';
import { renderRoute } from './renderRoute';

const navigate = (): void => undefined;
/** Whether a member of the staff with this role gets the page of a key. */
function opens(roleId: string, key: NavKey): boolean {
  const activeRole = resolveRole(roleId);
  const shown = renderRoute(key, 'Some page', navigate, {
    activeRole,
    can: (module, action = 'view') => can(activeRole.permissions, module, action),
  });
  // A refusal is told by the prop "featureLabel", which the locked notice has and the page
  // boundary hasn't. If that prop were renamed, every page would seem to open.
  return !(typeof shown.props === 'object' && shown.props !== null && 'featureLabel' in shown.props);
}

it.each<[string, NavKey, boolean]>([
  ['admin', 'settings', true],
  ['cashier', 'sale', true],
  ['cashier', 'purchase', false],
  ['cashier', 'payment-out', false],
  ['cashier', 'reports', false],
  ['cashier', 'profile', true],
  ['cashier', 'tickets', true],
  ['accountant', 'tavo', false],
  ['salesman', 'cashbank', false],
])('a %s opens "%s": %s', (role, key, expected) => expect(opens(role, key)).toBe(expected));

it('lets everybody go home, and holds nothing back where rights are unknown', () => {
  // With every right refused, only the exception for the home page can let this user in.
  const nobody = { activeRole: { ...resolveRole('cashier'), permissions: {} }, can: () => false };
  // The boundary carries the resolved key while the locked notice has none, so a matching key
  // proves that the page was given.
  expect(renderRoute('home', 'Home', navigate, nobody).key).toBe('home');
  expect(renderRoute('settings', 'Settings', navigate).key).toBe('settings');
});

it('makes a fresh page for each key', () => {
  expect(renderRoute('estimate', '', navigate).key).not.toBe(renderRoute('proforma', '', navigate).key);
  // Two keys of one page must match here, so that going between them keeps the page's state.
  expect(renderRoute('sale', '', navigate).key).toBe(renderRoute('sale-invoices', '', navigate).key);
});
