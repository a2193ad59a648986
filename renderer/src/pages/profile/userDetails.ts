/*
 * Turns the signed-in user's raw fields into what the profile page shows: a name, a picture
 * address, flags and cards of details. The functions keep no state, and the tables CARDS and
 * PERMISSION_FLAGS pair each label with a field that SessionUser must have.
 */
import type { SessionUser } from '#services/account';
import { formatUnixSeconds } from './parts/times';

export const fullName = ({ first_name, last_name, username }: SessionUser): string =>
  [first_name, last_name].filter(Boolean).join(' ') || username || 'TAVO User';

export function resolveAvatarUrl(avatar: unknown, apiBaseUrl: string): string | undefined {
  if (typeof avatar !== 'string' || avatar === '') return undefined;
  // Adds the one slash between the parts itself, so `apiBaseUrl` should not end in one:
  // '//a/b.png' becomes base + '/a/b.png'.
  return /^https?:\/\//i.test(avatar) ? avatar : `${apiBaseUrl}/${avatar.replace(/^\/+/, '')}`;
}

/**
 * Compares strictly, so 2 and 'yes' do not count as set.
 */
export const isTruthyFlag = (value: unknown): boolean => [true, 'true', 1, '1'].some((set) => set === value);

/**
 * The order here is the order on the page.
 */
const CARDS = {
  'Contact Info': [
    ['Username', 'username'],
    ['Email', 'email'],
    ['Phone', 'phone'],
    ['Gender', 'gender'],
    ['Company', 'company'],
  ],
  'Account Info': [
    ['Group ID', 'group_id'],
    ['User ID', 'id'],
    ['Warehouse ID', 'warehouse_id'],
    ['Biller ID', 'biller_id'],
  ],
  Activity: [
    ['Member Since', 'created_on'],
    ['Last Login', 'last_login'],
  ],
} as const satisfies Record<string, [string, keyof SessionUser][]>;

export type DetailField = (typeof CARDS)[keyof typeof CARDS][number][1];

interface DetailCard {
  title: string;
  rows: { field: DetailField; label: string; value: string }[];
}

/** The known details of the user. Rows without a value, and cards without a row, are left out. */
export function detailCardsOf(user: SessionUser): DetailCard[] {
  // The two formatted times come after the spread to override the raw ones.
  const shown = {
    ...user,
    created_on: formatUnixSeconds(user.created_on),
    last_login: formatUnixSeconds(user.last_login),
  };
  // The filter sees text: a 0 becomes '0' and stays, null becomes '' and goes.
  const cards = Object.entries(CARDS).map(([title, rows]) => ({
    title,
    rows: rows
      .map(([label, field]) => ({ field, label, value: String(shown[field] ?? '') }))
      .filter(({ value }) => value),
  }));
  return cards.filter(({ rows }) => rows.length > 0);
}

export const PERMISSION_FLAGS = [
  ['View Rights', 'view_right'],
  ['Edit Rights', 'edit_right'],
  ['Allow Discount', 'allow_discount'],
  ['Show Cost', 'show_cost'],
  ['Show Price', 'show_price'],
  ['Dashboard Access', 'dashboard_right'],
  ['Taxes Disabled', 'disable_taxes'],
] as const satisfies [string, keyof SessionUser][];
