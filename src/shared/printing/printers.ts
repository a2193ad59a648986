export const CONNECTION_TYPES = ['usb', 'network', 'serial', 'bluetooth'] as const;
export type ConnectionType = (typeof CONNECTION_TYPES)[number];

/** A receipt printer that the shop registered; bytes go to it directly, past the system's print queue. */
export interface RegistryPrinter {
  id: string;
  name: string;
  connectionType: ConnectionType;
  /** "host:port" for a network printer, else the serial port's name. */
  address: string;
  isDefault: boolean;
  status: 'unknown' | 'online' | 'offline';
  createdAt: string;
  lastCheckedAt?: string;
  serviceUuid?: string;
  characteristicUuid?: string;
}

export type PrinterInput = Pick<RegistryPrinter, 'name' | 'connectionType' | 'address'> & { isDefault?: boolean };

/** A printer of the operating system. */
export interface SystemPrinter {
  name: string;
  displayName: string;
  isDefault: boolean;
  /** 0 means ready. */
  status: number;
}

export interface PageOptions {
  pageSize?: string | { width: number; height: number };
  landscape?: boolean;
  deviceName?: string;
}
