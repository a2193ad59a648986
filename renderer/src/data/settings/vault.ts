import type { Secrets } from '#shared/settings/secrets';
import { browserVault } from './browserVault';
import type { SecretVault } from './secretVault';

let opened: SecretVault | undefined;

/** The protected storage of this build. All callers share one. */
export const openVault = (): SecretVault => (opened ??= withSharedLoad(globalThis.api?.secrets ?? browserVault()));

/** The account and the settings both load their secrets when the page starts. They share one read. */
function withSharedLoad(vault: SecretVault): SecretVault {
  let loading: Promise<Secrets> | undefined;
  return {
    load: () => (loading ??= vault.load().finally(() => (loading = undefined))),
    set: (name, value) => vault.set(name, value),
    onChanged: (callback) => vault.onChanged(callback),
  };
}
