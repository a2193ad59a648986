import { randomUUID } from 'node:crypto';
import { networkInterfaces } from 'node:os';
import { join, resolve } from 'node:path';
import { isDeepStrictEqual } from 'node:util';
import { z } from 'zod';
import type { BridgeServer } from '#bridge/server';
import { DamagedFile, readJsonFile, writeJsonFile } from '#platform/files';
import type { Deployment } from '#shared/deployment/deployment';
import { COMPUTER, isSameComputer, thisComputer, withPresent } from './computer';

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

const DEVICE = z.object({
  systemId: z.string(),
  computer: COMPUTER.optional().catch(undefined),
  folder: z.string().optional().catch(undefined),
});

/** The id of this installation. A copied data folder gets a new one, or the cloud would take two tills for one. */
export async function readOrMakeId(dataFolder: string, present = thisComputer()): Promise<string> {
  const path = join(dataFolder, 'device.json');
  const stored = await readJsonFile(path).catch((error: unknown) => {
    // No stored data depends on the id, so a damaged one is simply replaced.
    if (!(error instanceof DamagedFile)) throw error;
  });
  const known = DEVICE.safeParse(stored).data;
  const noted = known?.computer ?? present;
  const computer = withPresent(noted, present);
  const folder = resolve(dataFolder);
  if (known && isSameComputer(noted, present) && (known.folder ?? folder) === folder) {
    const next = { ...known, computer, folder };
    // Without the note the id is still right.
    if (!isDeepStrictEqual(known, next)) await writeJsonFile(path, next).catch(() => undefined);
    return known.systemId;
  }
  const systemId = randomUUID();
  await writeJsonFile(path, { systemId, computer, folder });
  return systemId;
}

function macAddress(): string {
  const addresses = Object.values(networkInterfaces()).flatMap((ones) => ones ?? []);
  return addresses.find(({ internal, mac }) => !internal && mac !== '00:00:00:00:00:00')?.mac ?? '';
}
