import type {
  BackupEntry,
  BackupKind,
  BackupSource,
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
import type { Keys } from '#shared/erp/read/reading';
import type { ErpWriteOp } from '#shared/erp/writeOp';
import type { LedgerSource } from '#shared/records/documents';
import type { StoredImageRef } from '#shared/images/storedImageRef';
import type { DueReceipt, MissingReceipt } from '#shared/printing/dueReceipts';
import type { PageOptions, PrinterInput, RegistryPrinter, SystemPrinter } from '#shared/printing/printers';
import type { Reminder, ReminderInput } from '#shared/reminders/reminder';
import type { SettingsPatch } from '#shared/settings/merge';
import type { HostSettings } from '#shared/settings/settings';
import type { ShortcutBinding } from '#shared/shortcuts/shortcuts';
import type {
  CustomRoleMirror,
  SharedUserMirror,
  SharedUserRosterEntry,
  SyncSession,
  SyncStatus,
  WipeOutcome,
} from '#shared/sync/status';
import type { AutoUpdateStatus, VersionInfo } from '#shared/updates/status';
import type { AnalyticsStatus, FlushResult } from '#shared/usage/status';

/**
 * Every channel between the pages and the host. The page's client, the host's handler map and the check that
 * each channel is served all come from this table.
 */
export const CHANNELS = {
  'permissions:check': request<[kind: string], string>(),
  'permissions:request': request<[kind: string], 'granted' | 'denied'>(),

  'files:pick': request<[options?: { filters?: FileFilter[]; multiple?: boolean }], OpenDialogAnswer>(),
  'files:pickImages': request<[options?: { multiple?: boolean }], OpenDialogAnswer>(),
  'files:pickSaveLocation': request<[options?: { defaultPath?: string; filters?: FileFilter[] }], SaveDialogAnswer>(),
  'files:readAsBase64': request<[path: string], string>(),
  'files:writeBase64': request<[path: string, base64: string], { path: string }>(),
  'files:saveStoredImage': request<
    [base64: string, sourcePath: string, category: string],
    { fileName: StoredImageRef }
  >(),
  'files:readStoredImageAsDataUrl': request<[reference: StoredImageRef], string | null>(),

  'printing:listPrinters': request<[], RegistryPrinter[]>(),
  'printing:addPrinter': request<[printer: PrinterInput], RegistryPrinter>(),
  'printing:removePrinter': request<[id: string], { removed: boolean }>(),
  'printing:sendReceiptsTo': request<[id: string], void>(),
  'printing:getDefaultPrinter': request<[], RegistryPrinter | null>(),
  'printing:testConnection': request<[printer: RegistryPrinter], 'online' | 'offline'>(),
  /** If the receipt that is due under this label fails, all pages tell that it is missing. */
  'printing:printReceipt': request<[printer: RegistryPrinter, bytes: Uint8Array, label?: string], { printed: true }>(),
  'printing:printRawToOsPrinter': request<[deviceName: string, bytes: Uint8Array], void>(),
  'printing:listSystemPrinters': request<[], SystemPrinter[]>(),
  'printing:printDocument': request<
    [options: { silent?: boolean; deviceName?: string; printBackground?: boolean }],
    { printed: true }
  >(),
  'printing:printToPdfBuffer': request<[options: PageOptions], string>(),
  'printing:printReportHtml': request<[html: string, options?: PageOptions, label?: string], { printed: true }>(),
  'printing:printTestPage': request<[deviceName?: string], { printed: true }>(),
  /** Comes before any work on the receipt. If the page goes before it has printed, other pages tell that it is missing. */
  'printing:noteDue': request<[receipt: DueReceipt], void>(),
  /** The page doesn't print these after all. Answers whether all of them are listed as missing. */
  'printing:giveUp': request<[labels: string[], reason?: string], boolean>(),
  'printing:listMissing': request<[], MissingReceipt[]>(),
  /** From now on the page sees to the missing receipts. */
  'printing:takeMissing': request<[], MissingReceipt[]>(),
  'printing:forgetMissing': request<[labels: string[]], void>(),
  'printing:missing': push<MissingReceipt[], 'onMissing'>('onMissing'),
  /**
   * For a page in an ordinary browser tab: print this HTML, or without any the page itself, with the browser's dialog.
   */
  'printing:dialog': push<string | null, 'onDialog'>('onDialog'),

  'bluetooth:listPairedSerialDevices': request<[], SerialDevice[]>(),
  'bluetooth:isBleAvailable': request<[], boolean>(),
  'bluetooth:scan': request<[options?: { timeoutMs?: number }], BleDevice[]>(),
  'bluetooth:getAdapterState': request<[], 'on' | 'off' | 'unsupported' | 'unknown'>(),

  'notifications:isSupported': request<[], boolean>(),
  'notifications:show': request<[options: { title: string; body: string; silent?: boolean }], { shown: boolean }>(),

  'share:revealInFolder': request<[path: string], { revealed: true }>(),
  'share:openExternal': request<[url: string], { opened: true }>(),

  'reminders:add': request<[reminder: ReminderInput], Reminder>(),
  'reminders:cancel': request<[id: string], { removed: boolean }>(),
  'reminders:list': request<[], Reminder[]>(),

  'shortcuts:getBindings': request<[], ShortcutBinding[]>(),
  'shortcuts:updateBinding': request<[id: string, accelerator: string], ShortcutBinding[]>(),
  'shortcuts:resetBindings': request<[], ShortcutBinding[]>(),
  'shortcuts:addBinding': request<[input: { label: string; navKey: string; accelerator: string }], ShortcutBinding[]>(),
  'shortcuts:removeBinding': request<[id: string], ShortcutBinding[]>(),
  'shortcuts:trigger': push<string, 'onTrigger'>('onTrigger'),

  'window:minimize': request<[], void>(),
  'window:toggleMaximize': request<[], void>(),
  'window:close': request<[], void>(),
  'window:toggleFullscreen': request<[], void>(),
  'window:getState': request<[], WindowState>(),
  'window:openPosWindow': request<[], void>(),
  'window:state': push<WindowState, 'onState'>('onState'),

  'settings:get': request<[], HostSettings>(),
  'settings:set': request<[patch: SettingsPatch<HostSettings>], HostSettings>(),
  'settings:reset': request<[], HostSettings>(),
  'settings:changed': push<HostSettings, 'onChanged'>('onChanged'),

  'erp:hydrate': request<[knownRevision?: number], ErpDelta>(),
  'erp:historyKeys': request<[part: HistoryPart], HistoryKeys>(),
  'erp:historySlice': request<[table: HistoryTable, keys: Keys], HistorySlice>(),
  'erp:largestSaleNumber': request<[prefix: string], number>(),
  'erp:itemNames': request<[document: LedgerSource], string[]>(),
  // Only a page without a host says who writes: the host knows.
  'erp:write': request<[op: ErpWriteOp, createdBy?: number, writeId?: string], ErpDelta>(),
  'erp:isStored': request<[writeId: string], boolean>(),
  'erp:reset': request<[], ErpDelta>(),
  'erp:changed': push<ErpDelta, 'onChanged'>('onChanged'),

  // Documents that are being entered, kept so that they outlive their page.
  'drafts:keep': oneWay<[draft: KeptDraft]>(),
  'drafts:drop': oneWay<[id: string]>(),
  'drafts:release': oneWay<[id: string]>(),
  'drafts:take': request<[wanted: WantedDraft], KeptDraft | null>(),
  'drafts:waiting': request<[], KeptDraft[]>(),

  'backup:create': request<[kind?: BackupKind], BackupEntry>(),
  'backup:list': request<[], BackupEntry[]>(),
  /** What would be lost if the shop's computer broke now. Null when that is less than a day's work. */
  'backup:findMissingCopy': request<[], MissingCopy | null>(),
  'backup:delete': request<[id: string], { removed: boolean }>(),
  /** Takes the bytes of a dropped file piece by piece. Null starts an upload, and each answer is its id. */
  'backup:receive': request<[uploadId: string | null, chunk: Uint8Array], string>(),
  /** What a backup says of itself, before it is restored. */
  'backup:describe': request<[source: BackupSource], { madeAt: string | undefined; sales: number | undefined }>(),
  /**
   * Call `backup:relaunch` after it: until then nothing can be stored. Where the cloud holds later changes, the first
   * answer is a question; then call it again with the user's answer.
   */
  'backup:restore': request<
    [source: BackupSource, laterChanges?: LaterChanges],
    { restarting: true } | LaterChangesQuestion
  >(),
  /** Replaces damaged books by empty ones. Call `backup:relaunch` after it. */
  'backup:startAfresh': request<[], void>(),
  /** A note to the owner after a restore, given once. The main window asks for it when it starts. */
  'backup:takeNotice': request<[], string | null>(),
  'backup:getSettings': request<[], ShownBackupSettings>(),
  'backup:setSettings': request<[patch: Partial<HostBackupSettings>], ShownBackupSettings>(),
  'backup:pickFolder': request<[], SaveDialogAnswer>(),
  'backup:pickFile': request<[], SaveDialogAnswer>(),
  'backup:revealFolder': request<[path: string], void>(),
  'backup:relaunch': request<[], void>(),

  'googleAuth:signIn': request<[], { idToken: string }>(),
  'googleAuth:cancel': request<[], void>(),

  'email:getGmailAccount': request<[], { email: string } | null>(),
  'email:saveGmailAccount': request<[input: { email: string; appPassword: string }], { email: string }>(),
  'email:clearGmailAccount': request<[], { cleared: boolean }>(),
  'email:send': request<[message: EmailMessage], { sent: true }>(),
  /** Answers for each message why it was not sent, or null. */
  'email:sendAll': request<[messages: readonly EmailMessage[]], (string | null)[]>(),

  'sync:start': request<[session: SyncSession], SyncStatus>(),
  'sync:status': request<[], SyncStatus>(),
  'sync:clearSession': request<[], void>(),
  'sync:wipeIfSynced': request<[], WipeOutcome>(),
  'sync:forgetDifferences': request<[], void>(),
  'sync:changed': push<SyncStatus, 'onChanged'>('onChanged'),

  'analytics:track': request<
    [eventName: string, params?: Record<string, unknown>],
    { accepted: boolean; reason?: string }
  >(),
  'analytics:flush': request<[], FlushResult>(),
  'analytics:status': request<[], AnalyticsStatus>(),
  'analytics:changed': push<AnalyticsStatus, 'onChanged'>('onChanged'),

  'autoUpdate:check': request<[], AutoUpdateStatus>(),
  'autoUpdate:download': request<[], AutoUpdateStatus>(),
  'autoUpdate:checkTarget': request<[feedUrl: string, version: string], AutoUpdateStatus>(),
  'autoUpdate:versionInfo': request<[], VersionInfo>(),
  'autoUpdate:status': request<[], AutoUpdateStatus>(),
  'autoUpdate:install': request<[force?: boolean], { installed: boolean; blockedByActiveSale: boolean }>(),
  'autoUpdate:reportActiveSale': oneWay<[active: boolean]>(),
  'autoUpdate:changed': push<AutoUpdateStatus, 'onChanged'>('onChanged'),
  'autoUpdate:installing': push<{ version: string }, 'onInstalling'>('onInstalling'),

  'sharedUsers:list': request<[], SharedUserRosterEntry[]>(),
  'sharedUsers:upsert': request<[user: SharedUserMirror], void>(),
  'sharedUsers:remove': request<[localId: string], void>(),
  'sharedUsers:changed': push<SharedUserRosterEntry[], 'onRemoteUsersChanged'>('onRemoteUsersChanged'),

  /** `was` is an edited role as the page had it, so that only its changes are stored. Answers the role as it is now. */
  'customRoles:upsert': request<[role: CustomRoleMirror, was?: CustomRoleMirror], CustomRoleMirror>(),
  'customRoles:remove': request<[localId: string], void>(),

  'device:describe': request<[], DeviceInfo>(),

  /** Puts the data of the shop that is here away, and that of whoever has just signed in in its place. */
  'account:takeOver': request<[], void>(),
  // The host has signed everybody out, for this reason.
  'account:signedOut': push<string, 'onSignedOut'>('onSignedOut'),

  // The menu and the file dialogs that the page draws itself, where the system has none.
  'menu:get': request<[], MenuEntry[]>(),
  'menu:choose': request<[id: string], void>(),
  'menu:changed': push<MenuEntry[], 'onChanged'>('onChanged'),
  'fileDialog:listFolder': request<[dialogId: string, path: string], FolderListing>(),
  'fileDialog:answer': request<[dialogId: string, paths: string[]], void>(),
  'fileDialog:opened': push<PageDialog, 'onOpened'>('onOpened'),
  'window:openPage': push<string, 'onOpenPage'>('onOpenPage'),
  'sitePreviews:canShow': request<[url: string, userAgent: string], boolean>(),
  'secrets:load': request<[], Record<string, string>>(),
  'secrets:set': request<[name: string, value: string | null], void>(),
  'secrets:changed': push<{ name: string; value: string | null }, 'onChanged'>('onChanged'),
} as const;

/** The query value of a page that is open again after a crash, so that it tells the user. */
export const AFTER_CRASH = 'afterCrash';

/** A request from a page to the host. The type parameters exist only for the compiler. */
interface Request<Args extends unknown[], Answer> {
  readonly kind: 'request';
  readonly args?: Args;
  readonly answer?: Answer;
}

/** A message from a page that needs no answer. */
interface OneWay<Args extends unknown[]> {
  readonly kind: 'oneWay';
  readonly args?: Args;
}

/** A message from the host to its pages; `method` is the page's way to listen. */
interface Push<Value, Method extends string> {
  readonly kind: 'push';
  readonly method: Method;
  readonly value?: Value;
}

function request<Args extends unknown[], Answer>(): Request<Args, Answer> {
  return { kind: 'request' };
}
function oneWay<Args extends unknown[]>(): OneWay<Args> {
  return { kind: 'oneWay' };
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

export interface SaveDialogAnswer {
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

/** A file dialog that the page has to show because the system has no tool for one. */
export interface PageDialog {
  id: string;
  mode: 'open' | 'save' | 'folder';
  multiple: boolean;
  filters: FileFilter[];
  defaultPath: string;
  /** The folder that shows first. */
  startFolder: string;
}

export interface FolderListing {
  path: string;
  parent: string | null;
  places: { name: string; path: string }[];
  entries: { name: string; path: string; isFolder: boolean; size: number }[];
}

type Channels = typeof CHANNELS;
export type Channel = keyof Channels;
type Named<Kind extends string> = { [C in Channel]: Channels[C] extends { kind: Kind } ? C : never }[Channel];
export type RequestChannel = Named<'request'>;
export type OneWayChannel = Named<'oneWay'>;
export type PushChannel = Named<'push'>;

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
