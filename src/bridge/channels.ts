import type {
  BackupEntry,
  BackupSource,
  DescribedBackup,
  HostBackupSettings,
  LaterChanges,
  LaterChangesQuestion,
  ShownBackupSettings,
} from '#shared/backup/backups';
import type { MissingCopy } from '#shared/backup/copies';
import type { DeviceInfo } from '#shared/deployment/deployment';
import type { KeptDraft, WantedDraft } from '#shared/drafts/drafts';
import type { ErpDelta } from '#shared/erp/delta';
import type { HistoryTable } from '#shared/erp/history';
import type { HistoryKeys, HistoryPart, HistorySlice } from '#shared/erp/read/history';
import type { Deletable } from '#shared/erp/read/naming';
import type { Keys } from '#shared/erp/read/reading';
import type { ErpWriteOp } from '#shared/erp/writeOp';
import type { LedgerSource } from '#shared/records/documents';
import type { StoredImageRef } from '#shared/images/storedImageRef';
import { SEE_STAFF, type CallNeed } from '#shared/permissions/needs';
import type { Farewell } from '#shared/permissions/signedIn';
import type { DueReceipt, MissingReceipt } from '#shared/printing/dueReceipts';
import type {
  PageOptions,
  PluggedInPrinter,
  Printed,
  PrinterInput,
  RegistryPrinter,
  SystemPrinter,
} from '#shared/printing/printers';
import type { Reminder, ReminderInput } from '#shared/reminders/reminder';
import type { SettingsPatch } from '#shared/settings/merge';
import type { HostSettings } from '#shared/settings/settings';
import type { NewShortcut, ShortcutBinding } from '#shared/shortcuts/shortcuts';
import type {
  CustomRoleMirror,
  SharedUserMirror,
  SharedUserRosterEntry,
  SyncSession,
  SyncStatus,
  WipeOutcome,
} from '#shared/sync/status';
import type { TaxSubmitResult } from '#shared/tax/invoice';
import type { AutoUpdateStatus, VersionInfo } from '#shared/updates/status';
import type { AnalyticsStatus, FlushResult } from '#shared/usage/status';

const SET_UP = ['settings.edit'] as const;
const BACK_UP = ['sync.view'] as const;
/** A restored backup takes the place of all that the shop has. */
const RESTORE = ['sync.edit'] as const;
/** Only their pages open lists of all kinds. */
const IMPORT = ['utilities.view', 'utilities.add', 'utilities.edit'] as const;
/** For the shop's logo and signature. The dialog shows the folders of the computer. */
const LOGOS = ['grow.view', 'settings.edit'] as const;
/** All pages that store pictures. Each picture makes every backup larger. */
const PICTURES = ['items.add', 'items.edit', 'grow.view', 'settings.edit', 'utilities.edit'] as const;
/** E-mails go out in the owner's name. Only the pages of the parties send any. */
const REMIND = ['parties.view'] as const;

/** Every channel between the pages and the host, and who may call it. */
export const CHANNELS = {
  'permissions:check': request<[kind: string], string>('anybody'),
  'permissions:request': request<[kind: string], 'granted' | 'denied'>('anybody'),

  'files:pick': request<[options?: { filters?: FileFilter[]; multiple?: boolean }], OpenDialogAnswer>(IMPORT),
  'files:pickImages': request<[options?: { multiple?: boolean }], OpenDialogAnswer>(LOGOS),
  'files:pickAttached': request<[kind: keyof typeof ATTACHED], string | null>('signedIn'),
  'files:pickSaveLocation': request<[options?: { defaultPath?: string; filters?: FileFilter[] }], SaveDialogAnswer>(
    'signedIn',
  ),
  'files:readAsBase64': request<[path: string], string>('signedIn'),
  'files:writeBase64': request<[path: string, base64: string], { path: string }>('signedIn'),
  'files:saveStoredImage': request<
    [base64: string, sourcePath: string, category: string],
    { fileName: StoredImageRef }
  >(PICTURES),
  'files:readStoredImageAsDataUrl': request<[reference: StoredImageRef], string | null>('signedIn'),

  'printing:listPrinters': request<[], RegistryPrinter[]>('signedIn'),
  'printing:addPrinter': request<[printer: PrinterInput], RegistryPrinter>(SET_UP),
  'printing:removePrinter': request<[id: string], { removed: boolean }>(SET_UP),
  'printing:sendReceiptsTo': request<[id: string], void>(SET_UP),
  'printing:getDefaultPrinter': request<[], RegistryPrinter | null>('signedIn'),
  'printing:testConnection': request<
    [printer: Pick<RegistryPrinter, 'id' | 'connectionType' | 'address'>],
    'online' | 'offline'
  >(SET_UP),
  /** If the receipt that is due under this label fails, all pages tell that it is missing. */
  'printing:printReceipt': judgedRequest<
    [printer: Pick<RegistryPrinter, 'id'>, bytes: Uint8Array, label?: string],
    { printed: true }
  >(),
  // Printers take any text for commands in their own language.
  'printing:printRawToOsPrinter': request<[deviceName: string, bytes: Uint8Array], void>(SET_UP),
  'printing:listSystemPrinters': request<[], SystemPrinter[]>('signedIn'),
  /** Receipt printers on USB, for whoever registers one. */
  'printing:listPluggedIn': request<[], PluggedInPrinter[]>('signedIn'),
  'printing:printDocument': request<
    [options: { silent?: boolean; deviceName?: string; printBackground?: boolean }],
    { printed: true }
  >('signedIn'),
  'printing:printToPdfBuffer': request<[options: PageOptions], string>('signedIn'),
  'printing:printReportHtml': judgedRequest<[html: string, options?: PageOptions, label?: string], Printed>(),
  'printing:printTestPage': request<[deviceName?: string], { printed: true }>('signedIn'),
  /** Comes before any work on the receipt. If the page goes before it has printed, other pages tell that it is missing. */
  'printing:noteDue': judgedRequest<[receipt: DueReceipt], void>(),
  /** The page doesn't print these after all. Answers whether all of them are listed as missing. */
  'printing:giveUp': request<[labels: string[], reason?: string], boolean>('signedIn'),
  'printing:listMissing': request<[], MissingReceipt[]>('signedIn'),
  /** From now on the page sees to the missing receipts. */
  'printing:takeMissing': request<[], MissingReceipt[]>('signedIn'),
  'printing:forgetMissing': request<[labels: string[]], void>('signedIn'),
  'printing:missing': push<MissingReceipt[], 'onMissing'>('onMissing'),
  /** For a page in an ordinary browser tab: print this HTML, or without any the page itself. */
  'printing:dialog': push<string | null, 'onDialog'>('onDialog'),

  'bluetooth:listPairedSerialDevices': request<[], SerialDevice[]>('signedIn'),
  'bluetooth:isBleAvailable': request<[], boolean>('signedIn'),
  'bluetooth:scan': request<[options?: { timeoutMs?: number }], BleDevice[]>('signedIn'),
  'bluetooth:getAdapterState': request<[], 'on' | 'off' | 'unsupported' | 'unknown'>('signedIn'),

  'notifications:isSupported': request<[], boolean>('signedIn'),
  'notifications:show': request<[options: { title: string; body: string; silent?: boolean }], { shown: boolean }>(
    'owner',
  ),

  'share:revealInFolder': request<[path: string], { revealed: true }>('owner'),
  'share:openExternal': request<[url: string], { opened: true }>('anybody'),

  'reminders:add': request<[reminder: ReminderInput], Reminder>('owner'),
  'reminders:cancel': request<[id: string], { removed: boolean }>('owner'),
  'reminders:list': request<[], Reminder[]>('owner'),

  'shortcuts:getBindings': request<[], ShortcutBinding[]>('anybody'),
  'shortcuts:updateBinding': request<[id: string, accelerator: string], ShortcutBinding[]>(SET_UP),
  'shortcuts:resetBindings': request<[], ShortcutBinding[]>(SET_UP),
  'shortcuts:addBinding': request<[input: NewShortcut], ShortcutBinding[]>(SET_UP),
  'shortcuts:removeBinding': request<[id: string], ShortcutBinding[]>(SET_UP),
  'shortcuts:trigger': push<string, 'onTrigger'>('onTrigger'),

  'window:minimize': request<[], void>('anybody'),
  'window:toggleMaximize': request<[], void>('anybody'),
  'window:close': request<[], void>('anybody'),
  'window:toggleFullscreen': request<[], void>('anybody'),
  'window:getState': request<[], WindowState>('anybody'),
  'window:openPosWindow': request<[], void>('signedIn'),
  'window:state': push<WindowState, 'onState'>('onState'),
  /** TAVO ends, and doesn't start again by itself. */
  'window:ended': push<null, 'onEnded'>('onEnded'),

  'settings:get': request<[], HostSettings>('anybody'),
  'settings:set': judgedRequest<[patch: SettingsPatch<HostSettings>], HostSettings>(),
  'settings:reset': request<[], HostSettings>(SET_UP),
  'settings:changed': push<HostSettings, 'onChanged'>('onChanged'),

  'erp:hydrate': request<[knownRevision?: number], ErpDelta>('signedIn'),
  'erp:historyKeys': request<[part: HistoryPart], HistoryKeys>('signedIn'),
  'erp:historySlice': request<[table: HistoryTable, keys: Keys], HistorySlice>('signedIn'),
  'erp:largestSaleNumber': request<[prefix: string], number>(['sale.add', 'sale.edit']),
  'erp:itemNames': request<[document: LedgerSource], string[]>('signedIn'),
  /** For whoever deletes it, and may not see the documents themselves. */
  'erp:countNaming': request<[named: Deletable, id: number], number>(['items.delete', 'parties.delete']),
  // Only a page without a host says who writes: the host knows.
  'erp:write': judgedRequest<[op: ErpWriteOp, createdBy?: number, writeId?: string], ErpDelta>(),
  /** With `isOwn`, only what the caller has stored counts. */
  'erp:isStored': request<[writeId: string, isOwn?: boolean], boolean>('signedIn'),
  /** What became of the caller's own writes that had no answer when the host ended. */
  'erp:takeInterrupted': request<[], { what: string; isStored: boolean }[]>('signedIn'),
  /** Reports a sale that was just stored. Null if the tax authority has heard of it before. */
  'erp:reportSale': request<[ref: string], TaxSubmitResult | null>(['sale.add', 'sale.edit']),
  'erp:reset': request<[], ErpDelta>('owner'),
  'erp:changed': push<ErpDelta, 'onChanged'>('onChanged'),

  // Documents that are being entered, kept so that they outlive their page.
  'drafts:keep': oneWay<[draft: KeptDraft]>('signedIn'),
  'drafts:drop': oneWay<[id: string]>('signedIn'),
  'drafts:release': oneWay<[id: string, leftBy?: string]>('anybody'),
  'drafts:take': request<[wanted: WantedDraft], KeptDraft | null>('signedIn'),
  'drafts:waiting': request<[], KeptDraft[]>('signedIn'),

  'backup:create': request<[], BackupEntry>(BACK_UP),
  'backup:list': request<[], BackupEntry[]>(BACK_UP),
  /** What would be lost if the shop's computer broke now. Null when that is less than a day's work. */
  'backup:findMissingCopy': request<[], MissingCopy | null>('signedIn'),
  'backup:delete': request<[id: string], { removed: boolean }>(RESTORE),
  /** Takes the bytes of a dropped file piece by piece. Null starts an upload, and each answer is its id. */
  'backup:receive': request<[uploadId: string | null, chunk: Uint8Array], string>(RESTORE),
  'backup:describe': request<[source: BackupSource], DescribedBackup>(RESTORE),
  /** Ends with a restart of the program. If it answers a question, call it again with the user's answer. */
  'backup:restore': request<
    [source: BackupSource, laterChanges?: LaterChanges],
    { restarting: true } | LaterChangesQuestion
  >(RESTORE),
  /** Replaces damaged books by empty ones. The program then starts again by itself. */
  'backup:startAfresh': request<[], void>(RESTORE),
  /** A note to whoever may restore, given once after a restore. The main window asks for it when it starts. */
  'backup:takeNotice': request<[], string | null>(RESTORE),
  'backup:getSettings': request<[], ShownBackupSettings>(BACK_UP),
  'backup:setSettings': request<[patch: Partial<HostBackupSettings>], ShownBackupSettings>(RESTORE),
  'backup:pickFolder': request<[], SaveDialogAnswer>(RESTORE),
  'backup:pickFile': request<[], SaveDialogAnswer>(RESTORE),
  'backup:revealFolder': request<[path: string], void>(BACK_UP),

  'googleAuth:signIn': request<[], { idToken: string }>('anybody'),
  'googleAuth:cancel': request<[], void>('anybody'),

  'email:getGmailAccount': request<[], { email: string } | null>([...REMIND, ...SET_UP]),
  'email:saveGmailAccount': request<[input: { email: string; appPassword: string }], { email: string }>(SET_UP),
  'email:clearGmailAccount': request<[], { cleared: boolean }>(SET_UP),
  'email:send': request<[message: EmailMessage], { sent: true }>(REMIND),
  /** Answers for each message why it was not sent, or null. */
  'email:sendAll': request<[messages: readonly EmailMessage[]], (string | null)[]>(REMIND),

  'sync:start': request<[session: SyncSession], SyncStatus>('signedIn'),
  'sync:status': request<[], SyncStatus>('signedIn'),
  /** Signs out, in all windows, and then syncs for the last time. Fails with a sentence while another one has a bill open. */
  'sync:clearSession': request<[isRefused?: boolean], void>('anybody'),
  /** Answers when the last sync has ended, and what became of the books. Null before any sign-out. */
  'sync:lastSync': request<[], WipeOutcome | null>('anybody'),
  'sync:forgetDifferences': request<[], void>(BACK_UP),
  'sync:changed': push<SyncStatus, 'onChanged'>('onChanged'),

  'analytics:track': request<
    [eventName: string, params?: Record<string, unknown>],
    { accepted: boolean; reason?: string }
  >('anybody'),
  'analytics:flush': request<[], FlushResult>('anybody'),
  'analytics:status': request<[], AnalyticsStatus>('anybody'),
  'analytics:changed': push<AnalyticsStatus, 'onChanged'>('onChanged'),

  'autoUpdate:check': request<[], AutoUpdateStatus>('anybody'),
  'autoUpdate:download': request<[], AutoUpdateStatus>('anybody'),
  /** Changes where updates come from until the program ends. */
  'autoUpdate:checkTarget': request<[feedUrl: string, version: string], AutoUpdateStatus>('owner'),
  'autoUpdate:versionInfo': request<[], VersionInfo>('anybody'),
  'autoUpdate:status': request<[], AutoUpdateStatus>('anybody'),
  'autoUpdate:install': request<[force?: boolean], { installed: boolean; blockedByActiveSale: boolean }>('anybody'),
  'autoUpdate:reportActiveSale': oneWay<[active: boolean]>('anybody'),
  'autoUpdate:changed': push<AutoUpdateStatus, 'onChanged'>('onChanged'),
  'autoUpdate:installing': push<{ version: string }, 'onInstalling'>('onInstalling'),

  'sharedUsers:list': request<[], SharedUserRosterEntry[]>(SEE_STAFF),
  'sharedUsers:upsert': request<[user: SharedUserMirror], void>('owner'),
  'sharedUsers:remove': request<[localId: string], void>('owner'),
  'sharedUsers:changed': push<SharedUserRosterEntry[], 'onRemoteUsersChanged'>('onRemoteUsersChanged'),

  /** `was` is an edited role as the page had it, so that only its changes are stored. Answers the role as it is now. */
  'customRoles:upsert': request<[role: CustomRoleMirror, was?: CustomRoleMirror], CustomRoleMirror>('owner'),
  'customRoles:remove': request<[localId: string], void>('owner'),

  'device:describe': request<[], DeviceInfo>('anybody'),

  /** Puts the data of the shop that is here away, and that of whoever has just signed in in its place. */
  'account:takeOver': request<[], void>('anybody'),
  /** Null while somebody is in, and before any sign-out. */
  'account:farewell': request<[], Farewell | null>('anybody'),

  // The menu and the file dialogs, which the page draws itself.
  'menu:get': request<[], MenuEntry[]>('anybody'),
  'menu:choose': request<[id: string], void>('anybody'),
  'menu:changed': push<MenuEntry[], 'onChanged'>('onChanged'),
  'fileDialog:listFolder': request<[dialogId: string, path: string], FolderListing>('anybody'),
  'fileDialog:makeFolder': request<[dialogId: string, folder: string, name: string], FolderListing>('anybody'),
  'fileDialog:answer': request<[dialogId: string, paths: string[], name?: string], void>('anybody'),
  'fileDialog:opened': push<PageDialog, 'onOpened'>('onOpened'),
  'window:openPage': push<string, 'onOpenPage'>('onOpenPage'),
  'sitePreviews:canShow': request<[url: string, userAgent: string], boolean>('signedIn'),
  'secrets:load': request<[], Record<string, string>>('anybody'),
  'secrets:set': judgedRequest<[name: string, value: string | null], void>(),
  'secrets:changed': push<{ name: string; value: string | null }, 'onChanged'>('onChanged'),
} as const;

/** The query value of a page that is open again after a crash, so that it tells the user. */
export const AFTER_CRASH = 'afterCrash';

/** A request from a page to the host. The type parameters exist only for the compiler. */
interface Request<Args extends unknown[], Answer, Needs = CallNeed> {
  readonly kind: 'request';
  readonly needs: Needs;
  readonly args?: Args;
  readonly answer?: Answer;
}

/** A message from a page that needs no answer. */
interface OneWay<Args extends unknown[]> {
  readonly kind: 'oneWay';
  readonly needs: CallNeed;
  readonly args?: Args;
}

/** A message from the host to its pages; `method` is the page's way to listen. */
interface Push<Value, Method extends string> {
  readonly kind: 'push';
  readonly method: Method;
  readonly value?: Value;
}

function request<Args extends unknown[], Answer>(needs: CallNeed): Request<Args, Answer> {
  return { kind: 'request', needs };
}
/** Who may call it depends on what is sent: see `callNeeds.ts` in the host. */
function judgedRequest<Args extends unknown[], Answer>(): Request<Args, Answer, 'judged'> {
  return { kind: 'request', needs: 'judged' };
}
function oneWay<Args extends unknown[]>(needs: CallNeed): OneWay<Args> {
  return { kind: 'oneWay', needs };
}
function push<Value, Method extends string>(method: Method): Push<Value, Method> {
  return { kind: 'push', method };
}

export interface FileFilter {
  name: string;
  extensions: string[];
}

export interface OpenDialogAnswer {
  canceled: boolean;
  paths: string[];
}

interface SaveDialogAnswer {
  canceled: boolean;
  path: string | null;
}

export interface EmailMessage {
  to: string;
  subject: string;
  text: string;
}

export interface WindowState {
  isMaximized: boolean;
  isFullScreen: boolean;
}

export interface BleDevice {
  id: string;
  name: string | null;
  rssi: number;
}

export interface SerialDevice {
  path: string;
  manufacturer: string | null;
  serialNumber: string | null;
  vendorId: string | null;
  productId: string | null;
}

/** An entry of the application menu, which the page draws. */
export interface MenuEntry {
  label: string;
  /** Reported when it is chosen; an entry without one only holds others, or separates them. */
  id?: string;
  accelerator?: string;
  separator?: boolean;
  submenu?: MenuEntry[];
}

/** A file dialog that the page shows. */
export interface PageDialog {
  id: string;
  mode: 'open' | 'save' | 'folder';
  multiple: boolean;
  filters: FileFilter[];
  /** What shows first. */
  folder: FolderListing;
  /** What the saved file may be called. */
  name: string;
}

/** What somebody adds to a bill, which keeps only the file's name. */
export const ATTACHED = {
  image: { name: 'Images', extensions: ['png', 'jpg', 'jpeg', 'gif', 'webp'] },
  document: { name: 'Documents', extensions: ['pdf', 'doc', 'docx', 'xls', 'xlsx'] },
} satisfies Record<string, FileFilter>;

export const FILE_IS_THERE = 'A file or folder of this name is there already. Choose another name.';

const LARGEST_LIST_MB = 5;

/** Fails with a sentence for a list that is too large to be imported. */
export function assertListSize(bytes: number): void {
  if (bytes > LARGEST_LIST_MB * 1024 * 1024)
    throw new Error(
      `This file is larger than ${LARGEST_LIST_MB} MB. Split its rows over several files, then import each.`,
    );
}

export interface FolderListing {
  path: string;
  parent: string | null;
  places: { name: string; path: string }[];
  entries: { name: string; path: string; isFolder: boolean; changedAt: number }[];
}

type Channels = typeof CHANNELS;
export type Channel = keyof Channels;
type Named<Kind extends string> = { [C in Channel]: Channels[C] extends { kind: Kind } ? C : never }[Channel];
export type RequestChannel = Named<'request'>;
export type OneWayChannel = Named<'oneWay'>;
export type PushChannel = Named<'push'>;
export type JudgedChannel = {
  [C in RequestChannel]: Channels[C] extends { needs: 'judged' } ? C : never;
}[RequestChannel];

export type ArgsOf<C extends RequestChannel | OneWayChannel> = Channels[C] extends {
  args?: infer Args extends unknown[];
}
  ? Args
  : never;
export type AnswerOf<C extends RequestChannel> = Channels[C] extends { answer?: infer Answer } ? Answer : never;
export type ValueOf<C extends PushChannel> = Channels[C] extends { value?: infer Value } ? Value : never;

export type Area = Channel extends `${infer A}:${string}` ? A : never;
type VerbOf<C extends string> = C extends `${string}:${infer Verb}` ? Verb : never;
type In<A extends Area, C extends string> = Extract<C, `${A}:${string}`>;

/** The page's side of one area: a method for each request and one-way channel, and one to listen to each push. */
export type AreaApi<A extends Area> = {
  [C in In<A, RequestChannel> as VerbOf<C>]: (...args: ArgsOf<C>) => Promise<AnswerOf<C>>;
} & { [C in In<A, OneWayChannel> as VerbOf<C>]: (...args: ArgsOf<C>) => void } & {
  [C in In<A, PushChannel> as Channels[C]['method']]: (listener: (value: ValueOf<C>) => void) => () => void;
};

/** `window.api` in a page that has a host. */
export type HostApi = { [A in Area]: AreaApi<A> };

/** The host's side of one area: a function for each channel that a page can call. `Caller` names the page's window. */
export type AreaHandlers<A extends Area, Caller> = {
  [C in In<A, RequestChannel | OneWayChannel> as VerbOf<C>]: (
    caller: Caller,
    ...args: ArgsOf<C>
  ) => C extends RequestChannel ? AnswerOf<C> | Promise<AnswerOf<C>> : void;
};

export const areaOf = (channel: string): string => channel.slice(0, channel.indexOf(':'));
export const verbOf = (channel: string): string => channel.slice(channel.indexOf(':') + 1);
