import { isNativeMobile } from './build';

/** All that the phone's shell can give a page. A shell may come without any of them. */
export interface PhonePlugins {
  BarcodeScanner?: PhoneScanner;
  BluetoothLe?: PhoneBluetooth;
  SocialLogin?: PhoneLogin;
}

/** Reads codes with the phone's camera. */
export interface PhoneScanner {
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

declare global {
  /** Set by the phone's shell before it loads the page. */
  var phonePlugins: PhonePlugins | undefined;
}

/** The plugins that this page has: none in any build but the phone's. */
export const getPhonePlugins = (): PhonePlugins => (isNativeMobile() && globalThis.phonePlugins) || {};
