import type { BridgeServer } from '#bridge/server';
import type { Secrets } from '#platform/secrets';
import { DEVICE_OWNER_SECRET } from '#shared/permissions/signedIn';
import { isSettingsSecret } from '#shared/settings/secrets';
import type { SignedIn } from './staff/signedIn';

/** The secrets that belong to the screens. Those of the host's own services never reach a page. */
const isScreenSecret = (name: string): boolean => name.startsWith('account.') || isSettingsSecret(name);

export function registerSecretsIpc(
  bridge: BridgeServer,
  secrets: Secrets,
  { takeDevice }: Pick<SignedIn, 'takeDevice'>,
): void {
  bridge.register('secrets', {
    load: async () => Object.fromEntries([...(await secrets.all())].filter(([name]) => isScreenSecret(name))),
    set: async (caller, name, value) => {
      if (!isScreenSecret(name)) throw new Error('That secret belongs to the program itself.');
      if (name === DEVICE_OWNER_SECRET && value) await takeDevice();
      await (value ? secrets.set(name, value) : secrets.delete(name));
      bridge.pushExcept(caller, 'secrets:changed', { name, value: value ?? null });
    },
  });
}
