import { areaOf, verbOf, type Area, type AreaHandlers } from '#bridge/channels';
import type { Caller } from '#bridge/server';
import { needsOfWrite } from '#shared/erp/writeNeeds';
import { isMet, type Need } from '#shared/permissions/needs';
import type { PermissionGrid } from '#shared/permissions/permissions';
import { FALLBACK_ROLE_ID } from '#shared/permissions/roles';
import { opensDrawer } from '#shared/printing/escpos/openDrawer';
import type { DocKey, LedgerSource } from '#shared/records/documents';
import { DEFAULTS } from '#shared/settings/defaults';
import type { HostSettings, RosterUser } from '#shared/settings/settings';
import { isPlainObject, type SettingsPatch } from '#shared/settings/merge';
import { needsOfPatch } from '#shared/settings/settingsNeeds';
import type { SharedUserRosterEntry } from '#shared/sync/status';
import type { LeftOpen } from './leftOpen';
import type { Rights, SignedIn } from './signedIn';

type ArgsOf<Handler> = Handler extends (caller: never, ...args: infer Args) => unknown ? Args : never;
type Handlers<A extends Area> = AreaHandlers<A, never>;
/** "anybody" also means people of other shops, and whoever sits at a computer on which nobody is signed in. */
type CallNeed = Need | 'anybody';
type Needs = readonly CallNeed[] | Promise<readonly CallNeed[]>;
type NeedsOfCalls = {
  [A in Area]:
    'anybody' | 'nothing' | { [Verb in keyof Handlers<A>]: CallNeed | ((...args: ArgsOf<Handlers<A>[Verb]>) => Needs) };
};

interface CallCheckOptions {
  signedIn: Pick<SignedIn, 'rights' | 'accountDetails'>;
  settings: { getSettings(): HostSettings };
  listStaff(): Promise<SharedUserRosterEntry[]>;
  kindOfStored(document: LedgerSource): Promise<DocKey | undefined>;
  leftOpen: Pick<LeftOpen, 'noteWrite' | 'isOn' | 'mayStore' | 'formerRights'>;
}

/**
 * Answers a check that refuses what the role of whoever is signed in forbids. Only pages are checked: the sync brings
 * what all people of the shop did.
 */
export function openCallCheck(
  options: CallCheckOptions,
): (page: Caller, channel: string, args: unknown[]) => Promise<void> {
  const areas = new Map<string, NeedsOfCalls[Area]>(Object.entries(needsOfCalls(options)));
  const needOf = (channel: string): AnyNeed => {
    const area = areas.get(areaOf(channel)) ?? 'owner';
    return typeof area === 'string'
      ? area
      : (new Map<string, AnyNeed>(Object.entries(area)).get(verbOf(channel)) ?? 'owner');
  };
  const { signedIn, leftOpen } = options;
  /** Pages that somebody of the shop has worked on. After a sign-out they may have something to finish. */
  const atWork = new WeakSet<Caller>();
  /** Another shop can't come in before the sales that are open here are stored. */
  const mayFinish = (page: Caller, { kind }: Rights): boolean =>
    kind === 'newcomer' ? leftOpen.isOn(page) : atWork.has(page);

  return async (page, channel, args) => {
    const needs = needOf(channel);
    if (needs === 'anybody') return;
    const rights = await signedIn.rights();
    const isIn = rights.kind === 'owner' || rights.kind === 'limited';
    if (isIn) atWork.add(page);
    // Pages of this program send the declared types. Anything else may fail here instead of in its handler.
    const write = channel === 'erp:write' ? (args as ArgsOf<Handlers<'erp'>['write']>) : undefined;
    if (rights.kind !== 'owner') {
      const all = typeof needs === 'function' ? await (needs as (...sent: unknown[]) => Needs)(...args) : [needs];
      const limits = all.filter((need) => need !== 'anybody');
      if (all.length > 0 && limits.length === 0) return;
      if (!isIn && !mayFinish(page, rights)) throw new Error(rights.why);
      const isAllowedBy = (grid: PermissionGrid): boolean => limits.every((need) => isMet(need, grid));
      // The customer of a sale that was begun under the former role is still at the till.
      const mayStoreYet = async (): Promise<boolean> =>
        isIn &&
        write !== undefined &&
        leftOpen.formerRights().some(isAllowedBy) &&
        leftOpen.mayStore(page, write[0], write[2]);
      if (!isAllowedBy(rights.grid) && !(await mayStoreYet()))
        throw new Error(limits.includes('owner') ? ONLY_OWNER : rights.why);
      const isToFinish = async (): Promise<boolean> => {
        if (write) return leftOpen.mayStore(page, write[0], write[2]);
        // What takes a right of its own, such as the cash drawer, is for the bill that was open.
        return (
          FINISHING.includes(areaOf(channel)) && (limits.every((need) => need === 'nothing') || leftOpen.isOn(page))
        );
      };
      if (!isIn && !(await isToFinish())) throw new Error(rights.why);
    }
    if (write) leftOpen.noteWrite(page, write[0]);
  };
}

/** What a page needs to complete a bill after a sign-out. */
const FINISHING = ['erp', 'drafts', 'files', 'printing', 'settings', 'sync'];

type AnyNeed = CallNeed | ((...args: never[]) => Needs);

const ONLY_OWNER = "Only the shop's owner can do that. Ask the owner to sign in.";

const SET_UP: Need = ['settings.edit'];
const BACK_UP: Need = ['sync.view'];
/** A restored backup takes the place of all that the shop has. */
const RESTORE: Need = ['sync.edit'];
/** E-mails go out in the owner's name. Only the pages of the parties send any. */
const REMIND: Need = ['parties.view'];
/** The cash drawer opens through the receipt printer, for those who sell. */
const needOfJob = (bytes: Uint8Array): Need => (opensDrawer(bytes) ? ['sale.add'] : 'nothing');

/**
 * What a role must allow for each call of a page: what the screens that make it ask for. An area that gives no power
 * over the shop needs nothing.
 */
const needsOfCalls = ({ signedIn, settings, listStaff, kindOfStored }: CallCheckOptions): NeedsOfCalls => ({
  permissions: 'anybody',
  files: 'nothing',
  bluetooth: 'anybody',
  notifications: 'anybody',
  share: 'anybody',
  reminders: 'nothing',
  drafts: 'nothing',
  window: 'anybody',
  googleAuth: 'anybody',
  sync: {
    start: 'nothing',
    status: 'nothing',
    clearSession: 'anybody',
    wipeIfSynced: 'nothing',
    forgetDifferences: 'nothing',
  },
  analytics: 'anybody',
  autoUpdate: 'anybody',
  device: 'anybody',
  menu: 'anybody',
  fileDialog: 'anybody',
  sitePreviews: 'anybody',
  erp: {
    hydrate: 'nothing',
    historyKeys: 'nothing',
    historySlice: 'nothing',
    largestSaleNumber: 'nothing',
    itemNames: 'nothing',
    isStored: 'nothing',
    write: (op) => needsOfWrite(op, kindOfStored),
    reset: 'owner',
  },
  settings: {
    get: 'anybody',
    async set(patch) {
      if (isPersonal(patch)) return ['anybody'];
      const current = settings.getSettings();
      return needsOfPatch(current, {
        ...patch,
        ...(isPlainObject(patch.vals) && { vals: withoutDetails(patch.vals, signedIn.accountDetails()) }),
        ...(isPlainObject(patch.sync) && {
          sync: withoutStaff(patch.sync, current.sync?.users ?? DEFAULTS.sync.users, await listStaff()),
        }),
      });
    },
    reset: SET_UP,
  },
  secrets: {
    load: 'anybody',
    set(name) {
      if (name.startsWith('account.')) return ['anybody'];
      return [name.startsWith('taxIntegration.') ? SET_UP : 'nothing'];
    },
  },
  sharedUsers: { list: 'nothing', upsert: 'owner', remove: 'owner' },
  customRoles: { upsert: 'owner', remove: 'owner' },
  // It asks for itself who is there.
  account: { takeOver: 'anybody' },
  backup: {
    create: BACK_UP,
    list: BACK_UP,
    delete: RESTORE,
    receive: RESTORE,
    describe: RESTORE,
    restore: RESTORE,
    startAfresh: RESTORE,
    takeNotice: 'nothing',
    findMissingCopy: 'nothing',
    getSettings: BACK_UP,
    setSettings: RESTORE,
    pickFolder: RESTORE,
    pickFile: RESTORE,
    revealFolder: BACK_UP,
    relaunch: RESTORE,
  },
  printing: {
    listPrinters: 'nothing',
    addPrinter: SET_UP,
    removePrinter: SET_UP,
    sendReceiptsTo: SET_UP,
    getDefaultPrinter: 'nothing',
    testConnection: 'nothing',
    printReceipt: (_printer, bytes) => [needOfJob(bytes)],
    printRawToOsPrinter: (_deviceName, bytes) => [needOfJob(bytes)],
    listSystemPrinters: 'nothing',
    printDocument: 'nothing',
    printToPdfBuffer: 'nothing',
    printReportHtml: 'nothing',
    printTestPage: 'nothing',
    noteDue: 'nothing',
    giveUp: 'nothing',
    listMissing: 'nothing',
    takeMissing: 'nothing',
    forgetMissing: 'nothing',
  },
  shortcuts: {
    getBindings: 'anybody',
    updateBinding: SET_UP,
    resetBindings: SET_UP,
    addBinding: SET_UP,
    removeBinding: SET_UP,
  },
  email: {
    getGmailAccount: 'nothing',
    saveGmailAccount: SET_UP,
    clearGmailAccount: SET_UP,
    send: REMIND,
    sendAll: REMIND,
  },
});

type Patch = SettingsPatch<HostSettings>;

/** Every sign-in stores the shop's name and address as the account has them, whoever signs in. */
const withoutDetails = (vals: NonNullable<Patch['vals']>, ofAccount: Partial<Record<string, string>>) =>
  Object.fromEntries(Object.entries(vals).filter(([key, value]) => ofAccount[key] !== value));

/** What the screens store before anybody is signed in. It says nothing about the shop. */
const PERSONAL = ['appearance', 'onboarding', 'tour'];
const isPersonal = (patch: object): boolean =>
  Object.entries(patch).every(
    ([group, value]) => PERSONAL.includes(group) || (isPlainObject(value) && Object.keys(value).length === 0),
  );

/** Every window stores the staff as the last sync brought them, whoever is signed in. */
function withoutStaff(
  { users, ...others }: NonNullable<Patch['sync']>,
  stored: readonly RosterUser[],
  staff: readonly SharedUserRosterEntry[],
): Patch['sync'] {
  return users === undefined || haveKnownRoles(users, stored, staff) ? others : { users, ...others };
}

function haveKnownRoles(
  users: readonly RosterUser[],
  stored: readonly RosterUser[],
  staff: readonly SharedUserRosterEntry[],
): boolean {
  const [owner, ...others] = users.filter(({ isOwner }) => isOwner);
  if (others.length > 0 || rowOf(owner) !== rowOf(stored.find(({ isOwner }) => isOwner))) return false;
  const known = new Set([...stored.filter(({ isOwner }) => !isOwner), ...staff].map(({ id, role }) => `${id} ${role}`));
  return users.every(
    (user) => user === owner || known.has(`${user.id} ${user.role}`) || user.role === FALLBACK_ROLE_ID,
  );
}

const rowOf = (user: RosterUser | undefined): string | undefined =>
  user && JSON.stringify([user.id, user.name, user.phone, user.role]);
