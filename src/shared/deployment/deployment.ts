/** Settings of whoever runs the service, the same for every shop. An empty text means that a value isn't set. */
export interface Deployment {
  /** The cloud service's address, without a slash at its end. */
  apiBaseUrl: string;
  /** Only for pages without a host, which puts it on their calls. */
  apiKey?: string;
  googleWebClientId: string;
  /** True when no cloud service is set: the shop's own computer then keeps the accounts, and can send no e-mail. */
  hasOwnAccounts: boolean;
  outside: OutsideAddresses;
}

/** Where the pages of "Grow Your Business" lead. */
export interface OutsideAddresses {
  /** The maker's phone, with "+" and the country code first. */
  contactNumber: string;
  storePreviewUrl: string;
  whatsAppBotPreviewUrl: string;
  googleBusinessUrl: string;
}

export const NO_OUTSIDE_ADDRESSES: OutsideAddresses = {
  contactNumber: '',
  storePreviewUrl: '',
  whatsAppBotPreviewUrl: '',
  googleBusinessUrl: '',
};

/** The only outside pages that may show inside the program. */
export const previewUrlsOf = ({ storePreviewUrl, whatsAppBotPreviewUrl }: OutsideAddresses): string[] =>
  [storePreviewUrl, whatsAppBotPreviewUrl].filter(Boolean);

/** Sent by the host to a page before the page starts. */
export interface DeviceInfo {
  /** Opaque, and the same for the life of this installation. */
  systemId: string;
  /** The network hardware address; empty when there is none. */
  macAddress: string;
  deployment: Deployment;
}
