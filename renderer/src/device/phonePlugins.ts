import type { SqlValue } from '#shared/db/executor';
import { isNativeMobile } from './build';

/** The plugins of the native phone app. Any of them may be missing. */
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
  /** The connection that is open under this name, if there is one. Connections outlive a reload of the page. */
  findConnection(database: { database: string; readonly: boolean }): Promise<PhoneSqliteConnection | undefined>;
  createConnection(database: {
    database: string;
    version: number;
    mode: 'no-encryption';
    readonly: boolean;
  }): Promise<PhoneSqliteConnection>;
}

/** With `transaction`, either all statements take effect or the call fails and none does. */
export interface PhoneSqliteConnection {
  open(): Promise<void>;
  query(statement: string, values: SqlValue[]): Promise<{ values?: Record<string, SqlValue>[] }>;
  /** Runs SQL with any number of statements. */
  execute(statements: string, options: { transaction: boolean }): Promise<void>;
  /** Runs a list of statements, each with its values. */
  executeSet(set: { statement: string; values: SqlValue[] }[], options: { transaction: boolean }): Promise<void>;
}

declare global {
  /** Set by the native phone app before it loads the page. */
  var phonePlugins: PhonePlugins | undefined;
}

/** The available plugins. There are none in any build but the phone's. */
export const getPhonePlugins = (): PhonePlugins => (isNativeMobile() && globalThis.phonePlugins) || {};
