import { isNameIn } from '#basics/isNameIn';
import { CHANNELS, type ArgsOf, type Channel, type JudgedChannel } from '#bridge/channels';
import type { Caller } from '#bridge/server';
import { needOfReceipt, needsOfWrite } from '#shared/erp/writeNeeds';
import { EnteredByHand, IMPORTS, TOO_MUCH } from '#shared/permissions/enteredByHand';
import { isMet, type CallNeed, type Need } from '#shared/permissions/needs';
import { ONLY_OWNER, isPersonsSecret } from '#shared/permissions/signedIn';
import { kindOfJob } from '#shared/printing/escpos/jobs';
import type { DocKey } from '#shared/records/documents';
import { DOC_KINDS } from '#shared/rules/documentKinds';
import { DEFAULTS } from '#shared/settings/defaults';
import type { HostSettings, RosterUser } from '#shared/settings/settings';
import { isPlainObject, type SettingsPatch } from '#shared/settings/merge';
import { isKnown, needsOfPatch } from '#shared/settings/settingsNeeds';
import { mergeRoster } from '#shared/sync/roster';
import type { SharedUserRosterEntry } from '#shared/sync/status';
import type { Clock } from '../clock/clock';
import type { SignedIn } from './signedIn';

type Needs = readonly CallNeed[];
type Judges = { [C in JudgedChannel]: (...args: ArgsOf<C>) => Needs | Promise<Needs> };

interface CallCheckOptions {
  signedIn: Pick<SignedIn, 'rights' | 'accountDetails'>;
  settings: { getSettings(): HostSettings };
  listStaff(): Promise<SharedUserRosterEntry[]>;
  clock: Pick<Clock, 'now'>;
}

function lengthOf(op: unknown): number {
  // New prices for all items are many, and make the books no larger. Each count of the stock is kept.
  const stored =
    isPlainObject(op) && op.kind === 'setItemFigures' && Array.isArray(op.items)
      ? op.items.filter((item) => isPlainObject(item) && item.stock !== undefined)
      : op;
  return JSON.stringify(stored).length;
}

/** Answers a check that refuses pages what the role forbids. The sync brings what all people of the shop did. */
export function openCallCheck(
  options: CallCheckOptions,
): (page: Caller, channel: string, args: unknown[]) => Promise<void> {
  const { signedIn, clock } = options;
  const judges = new Map<string, (...sent: never[]) => Needs | Promise<Needs>>(Object.entries(judgesOf(options)));
  const entered = new EnteredByHand(clock.now());
  return async (_page, channel, args) => {
    const declared = Object.hasOwn(CHANNELS, channel) ? CHANNELS[channel as Channel] : undefined;
    if (!declared || declared.kind === 'push') throw new Error(`Nobody may call ${channel}.`);
    const needs =
      declared.needs === 'judged'
        ? ((await judges.get(channel)?.(...(args as never[]))) ?? ['owner'])
        : [declared.needs];
    await assertAllowed(signedIn, needs as Needs);
    if (channel !== 'erp:write' || (await isAllowed(signedIn, [IMPORTS]))) return;
    const isNew = needs.flat().some((need) => need.endsWith('.add'));
    if (!entered.allows(lengthOf(args[0]), clock.now(), isNew)) throw new Error(TOO_MUCH);
  };
}

/** Fails with a sentence unless whoever is signed in meets all of these. */
export async function assertAllowed({ rights }: Pick<SignedIn, 'rights'>, needs: Needs): Promise<void> {
  const limits = needs.filter((need) => need !== 'anybody');
  if (needs.length > 0 && limits.length === 0) return;
  const now = await rights();
  if (now.kind === 'owner') return;
  if (now.kind !== 'limited') throw new Error(now.why);
  if (!limits.every((need) => isMet(need, now.grid))) throw new Error(limits.includes('owner') ? ONLY_OWNER : now.why);
}

/** The same as a question. */
export const isAllowed = (signedIn: Pick<SignedIn, 'rights'>, needs: Needs): Promise<boolean> =>
  assertAllowed(signedIn, needs).then(
    () => true,
    () => false,
  );

const SET_UP: Need = ['settings.edit'];
/** The cash drawer opens through the receipt printer, for those who sell. Only who sets it up may change the printer itself. */
const needOfJob = (bytes: Uint8Array): Need =>
  (({ receipt: 'signedIn', drawer: ['sale.add'], other: SET_UP }) as const)[kindOfJob(bytes)];

/** Once it has printed, nobody is told any more that the receipt of this label is missing. */
function needOfLabel(label = ''): Need {
  const kind = Object.entries(DOC_KINDS).find(([, { txnTitle }]) => label.startsWith(`${txnTitle} `));
  return kind ? needOfReceipt(kind[0] as DocKey) : 'signedIn';
}

/** What a role must allow for the calls that depend on what is sent: what the screens that make them ask for. */
const judgesOf = ({ signedIn, settings, listStaff }: CallCheckOptions): Judges => ({
  // What else it needs follows from the books, which may change until the write's turn.
  'erp:write': (op) => needsOfWrite(op),
  async 'settings:set'(patch) {
    if (isPersonal(patch)) return ['anybody'];
    const current = settings.getSettings();
    return needsOfPatch(current, {
      ...patch,
      ...(isPlainObject(patch.vals) && {
        vals: withoutDetails(patch.vals, signedIn.accountDetails(), current.vals.unsentDetails),
      }),
      ...(isPlainObject(patch.sync) && {
        sync: withoutStaff(patch.sync, current.sync?.users ?? DEFAULTS.sync.users, await listStaff()),
      }),
    });
  },
  'secrets:set'(name) {
    if (isPersonsSecret(name)) return ['anybody'];
    return [name.startsWith('taxIntegration.') ? SET_UP : 'owner'];
  },
  'printing:noteDue': ({ docKey }) => [needOfReceipt(docKey)],
  'printing:printReceipt': (_printer, bytes, label) => [needOfJob(bytes), needOfLabel(label)],
  'printing:printReportHtml': (_html, _options, label) => [needOfLabel(label)],
});

type Patch = SettingsPatch<HostSettings>;

/** Every sign-in stores the shop's name and address as the account has them, whoever signs in, unless it has yet to hear others. */
const withoutDetails = (
  vals: NonNullable<Patch['vals']>,
  ofAccount: Partial<Record<string, string>>,
  unsent: readonly string[] = [],
) =>
  Object.fromEntries(Object.entries(vals).filter(([key, value]) => ofAccount[key] !== value || unsent.includes(key)));

/** What the screens store before anybody is signed in. It says nothing about the shop. */
const PERSONAL = ['onboarding', 'tour'];
const isPersonal = (patch: object): boolean =>
  Object.entries(patch).every(
    ([group, value]) =>
      isNameIn(DEFAULTS, group) &&
      isPlainObject(value) &&
      Object.keys(value).every((key) =>
        group === 'appearance' ? key === 'themeMode' : PERSONAL.includes(group) && isKnown(group, key),
      ),
  );

/** Every window stores the staff as the last sync brought them, whoever is signed in. */
function withoutStaff(
  { users, ...others }: NonNullable<Patch['sync']>,
  stored: readonly RosterUser[],
  staff: readonly SharedUserRosterEntry[],
): Patch['sync'] {
  const known = [stored, mergeRoster(stored, staff)].map(rowsOf);
  return users === undefined || known.includes(rowsOf(users)) ? others : { users, ...others };
}

/** All that rows say, whatever they say first. */
const rowsOf = (users: readonly RosterUser[]): string =>
  JSON.stringify(users.map((user) => Object.entries(user).toSorted(([one], [other]) => one.localeCompare(other))));
