import { randomUUID } from 'node:crypto';
import { networkInterfaces } from 'node:os';
import { join } from 'node:path';
import type { BridgeServer } from '../../bridge/server';
import { JsonFile } from '../../platform/files';
import type { Deployment } from '../../shared/deployment/deployment';
import { isPlainObject } from '../../shared/settings/merge';

/** Tells pages which device this is and which service it belongs to. */
export function registerDeviceIpc(bridge: BridgeServer, { dataFolder, deployment }: { dataFolder: string; deployment: Deployment }): void {
  const file = new JsonFile<{ systemId: string }>(join(dataFolder, 'device.json'), (stored) =>
    isPlainObject(stored) && typeof stored.systemId === 'string' ? { systemId: stored.systemId } : { systemId: randomUUID() },
  );
  let known: string | undefined;
  const systemId = async (): Promise<string> => {
    // Written back as it was read, so that a new id is kept.
    known ??= (await file.change((stored) => stored)).systemId;
    return known;
  };
  bridge.register('device', {
    describe: async () => ({ systemId: await systemId(), macAddress: macAddress(), deployment }),
  });
}

function macAddress(): string {
  const addresses = Object.values(networkInterfaces()).flatMap((ones) => ones ?? []);
  return addresses.find(({ internal, mac }) => !internal && mac !== '00:00:00:00:00:00')?.mac ?? '';
}
