import type { HostApi } from '#bridge/channels';

declare global {
  /** The host's API. Undefined in the phone and browser builds, which have no host. */
  var api: HostApi | undefined;
  /** Set by the native phone app before it loads the page. */
  var isPhoneShell: boolean | undefined;
}

export const isDesktopBuild = (): boolean => globalThis.api !== undefined;
export const isNativeMobile = (): boolean => !isDesktopBuild() && globalThis.isPhoneShell === true;
