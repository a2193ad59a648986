import type { HostApi } from '#bridge/channels';

declare global {
  /** The host behind this page; a page of the phone or browser build has none. */
  var api: HostApi | undefined;
  /** Set by the phone's shell before it loads the page. */
  var isPhoneShell: boolean | undefined;
}

export const isDesktopBuild = (): boolean => globalThis.api !== undefined;
export const isNativeMobile = (): boolean => !isDesktopBuild() && globalThis.isPhoneShell === true;
