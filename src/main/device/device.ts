import { randomUUID } from 'node:crypto';
import { networkInterfaces } from 'node:os';
import { join } from 'node:path';
import type { BridgeServer } from '#bridge/server';
import { DamagedFile, readJsonFile, writeJsonFile } from '#platform/files';
import type { Deployment } from '#shared/deployment/deployment';
import { isPlainObject } from '#shared/settings/merge';

/** Tells pages which device this is and which service it belongs to. */
export function registerDeviceIpc(
  bridge: BridgeServer,
  { dataFolder, deployment }: { dataFolder: string; deployment: Deployment },
): void {
  let known: Promise<string> | undefined;
  const systemId = (): Promise<string> => {
    known ??= readOrMakeId(dataFolder).catch((error: unknown) => {
      known = undefined;
      throw error;
    });
    return known;
  };
  bridge.register('device', {
    describe: async () => ({ systemId: await systemId(), macAddress: macAddress(), deployment }),
  });
}

/** The id of this installation. */
export async function readOrMakeId(dataFolder: string): Promise<string> {
  const path = join(dataFolder, 'device.json');
  const stored = await readJsonFile(path).catch((error: unknown) => {
    // No stored data depends on the id, so a damaged one is simply replaced.
    if (!(error instanceof DamagedFile)) throw error;
  });
  if (isPlainObject(stored) && typeof stored.systemId === 'string') return stored.systemId;
  const systemId = randomUUID();
  await writeJsonFile(path, { systemId });
  return systemId;
}

function macAddress(): string {
  const addresses = Object.values(networkInterfaces()).flatMap((ones) => ones ?? []);
  return addresses.find(({ internal, mac }) => !internal && mac !== '00:00:00:00:00:00')?.mac ?? '';
}
