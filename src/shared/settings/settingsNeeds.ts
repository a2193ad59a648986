import { lookUp } from '#basics/lookUp';
import type { CallNeed, Need } from '../permissions/needs';
import { DEFAULTS } from './defaults';
import { isPlainObject, type SettingsPatch } from './merge';
import type {
  BackupSettings,
  FigureAnswers,
  HostSettings,
  PrintSettings,
  SettingsVals,
  SyncSettings,
} from './settings';

const SET_UP: Need = ['settings.edit'];
const PROFILE: Need = ['grow.view', 'settings.edit'];
const LOYALTY: Need = ['parties.edit', 'settings.edit'];
const SYNC: Need = ['sync.view'];
const BACKUPS: Need = ['sync.edit'];

/** What a role must allow for a change of each group: what the screens that change it ask for. */
const GROUPS: Readonly<Record<keyof HostSettings, Need>> = {
  checks: SET_UP,
  vals: SET_UP,
  toggles: SET_UP,
  print: SET_UP,
  hardware: SET_UP,
  taxRates: SET_UP,
  taxGroups: SET_UP,
  taxIntegration: SET_UP,
  customFields: SET_UP,
  txnNames: SET_UP,
  txnEntry: SET_UP,
  docNumberFormats: SET_UP,
  appearance: SET_UP,
  tour: 'signedIn',
  onboarding: 'signedIn',
  importChoices: ['utilities.edit'],
  sync: SYNC,
  drive: BACKUPS,
  backup: BACKUPS,
  // Only the host's own services write these.
  syncCursors: 'owner',
  productUpdateCheckpoint: 'owner',
  analyticsClientId: 'owner',
};

/** The keys that need something else than the rest of their group. */
const KEYS: {
  vals: Partial<Record<keyof SettingsVals, Need>>;
  txnEntry: Record<keyof FigureAnswers, Need>;
  appearance: { themeMode: Need };
  print: Partial<Record<keyof PrintSettings, Need>>;
  backup: Partial<Record<keyof BackupSettings | 'folder', Need>>;
  sync: Partial<Record<keyof SyncSettings, Need>>;
} = {
  vals: {
    companyName: PROFILE,
    companyAddress: PROFILE,
    companyPhone: PROFILE,
    companyEmail: PROFILE,
    unsentDetails: PROFILE,
    companyLogo: PROFILE,
    companySignature: PROFILE,
    themeColor: PROFILE,
    businessType: PROFILE,
    businessCategory: PROFILE,
    pincode: PROFILE,
    booksBeginningDate: PROFILE,
    googleBusinessConnected: PROFILE,
    loyaltyPointsPerRs: LOYALTY,
    loyaltyRedeemValue: LOYALTY,
  },
  // The sun at the top of each page.
  appearance: { themeMode: 'signedIn' },
  print: { companyLogo: SET_UP, signature: SET_UP },
  // Only the host knows when the last one was made.
  backup: { folder: BACKUPS, lastBackupAt: 'owner', lastBackupResult: 'owner' },
  // Whoever sells is asked, once. From then on it belongs to the set-up.
  txnEntry: { quantityFirst: 'signedIn', shortCodes: 'signedIn', moneyFirst: 'signedIn' },
  // A user who is saved gets the rights that these lists hold for their role. The host numbers documents by the others.
  sync: { users: 'owner', roles: 'owner', series: 'owner', till: 'owner' },
};

/**
 * All screens go by how the shop is set up. What else is stored is told to whoever may change it: the answers about an imported
 * list can name a customer and a debt.
 */
export function needToRead(group: string): CallNeed {
  const need = lookUp(GROUPS, group) ?? 'owner';
  return need === SET_UP || need === 'signedIn' ? 'anybody' : need;
}

/** All of these must be met. What the patch leaves as it is needs nothing. */
export function needsOfPatch(current: HostSettings, patch: SettingsPatch<HostSettings>): readonly Need[] {
  const before = new Map<string, unknown>(Object.entries(current));
  return [...new Map<string, unknown>(Object.entries(patch))].flatMap(([group, value]) => {
    const stored = before.get(group);
    const known = lookUp(GROUPS, group);
    const need = known ?? 'owner';
    // Every window gets all groups, so nobody may add any number of empty ones.
    if (!known || !isPlainObject(value)) return isSame(stored, value) ? [] : [need];
    const keys = lookUp(KEYS, group) ?? {};
    const held = isPlainObject(stored) ? stored : {};
    const isAnswered = (key: string): boolean => group === 'txnEntry' && held[key] !== undefined;
    return Object.keys(value)
      .filter((key) => !isSame(held[key], value[key]))
      .map((key) => (isAnswered(key) ? need : lookUp<Need>(keys, key)) ?? (isKnown(group, key) ? need : 'owner'));
  });
}

/** Others could fill a group up to its limit, and the owner's changes would find no room. */
export const isKnown = (group: string, key: string): boolean =>
  group === 'importChoices' || Object.hasOwn(lookUp<object>(DEFAULTS, group) ?? {}, key);

const isSame = (one: unknown, other: unknown): boolean => JSON.stringify(one) === JSON.stringify(other);
