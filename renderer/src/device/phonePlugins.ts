import type { SqlValue } from '#shared/db/executor';
import { isNativeMobile } from './build';

/** All that the phone's shell can give a page. A shell may come without any of them. */
interface PhonePlugins {
  BarcodeScanner?: PhoneScanner;
  BluetoothLe?: PhoneBluetooth;
  SocialLogin?: PhoneLogin;
  Sqlite?: PhoneSqlite;
}

/** Reads codes with the phone's camera. */
interface PhoneScanner {
  checkPermissions(): Promise<{ camera: string }>;
  requestPermissions(): Promise<{ camera: string }>;
  scan(): Promise<{ barcodes: { rawValue: string; format: string }[] }>;
}

/** Reaches Bluetooth Low Energy devices. */
export interface PhoneBluetooth {
  initialize(): Promise<void>;
  connect(deviceId: string): Promise<void>;
  write(deviceId: string, service: string, characteristic: string, value: DataView): Promise<void>;
  disconnect(deviceId: string): Promise<void>;
}

/** Signs in with an account that the phone knows. */
export interface PhoneLogin {
  initialize(options: { google: { webClientId: string } }): Promise<void>;
  login(request: {
    provider: 'google';
    options: { scopes: string[] };
  }): Promise<{ result?: { idToken?: string | null } }>;
}

/** Keeps SQLite databases on the phone. */
export interface PhoneSqlite {
  /** The connection that is open under this name, if there is one: it outlives the page. */
  findConnection(database: { database: string; readonly: boolean }): Promise<PhoneSqliteConnection | undefined>;
  createConnection(database: {
    database: string;
    version: number;
    mode: 'no-encryption';
    readonly: boolean;
  }): Promise<PhoneSqliteConnection>;
}

/** In a transaction all takes effect, or nothing does and the call fails. */
export interface PhoneSqliteConnection {
  open(): Promise<void>;
  query(statement: string, values: SqlValue[]): Promise<{ values?: Record<string, SqlValue>[] }>;
  /** Runs a text of any number of statements. */
  execute(statements: string, options: { transaction: boolean }): Promise<void>;
  /** Runs a list of statements, each with its values. */
  executeSet(set: { statement: string; values: SqlValue[] }[], options: { transaction: boolean }): Promise<void>;
}

declare global {
  /** Set by the phone's shell before it loads the page. */
  var phonePlugins: PhonePlugins | undefined;
}

/** The plugins that this page has: none in any build but the phone's. */
export const getPhonePlugins = (): PhonePlugins => (isNativeMobile() && globalThis.phonePlugins) || {};
