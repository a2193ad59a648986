import { join } from 'node:path';
import { z } from 'zod';
import { readJsonFile, writeJsonFile } from '#platform/files';

/** No page can read or write it. */
const pathIn = (dataFolder: string): string => join(dataFolder, 'service.json');
const SERVICE = z.object({ address: z.string() });

/**
 * The address of the till's service: the one that is `named`, or else the one of its last start. Empty for its own. At
 * another one anybody could register with the shop owner's e-mail address, and be taken for the owner.
 */
export async function serviceOfTill(dataFolder: string, named: string | undefined): Promise<string> {
  if (named !== undefined) return named;
  const stored = await readJsonFile(pathIn(dataFolder));
  return stored === undefined ? '' : SERVICE.parse(stored).address;
}

export const noteServiceOfTill = (dataFolder: string, address: string): Promise<void> =>
  writeJsonFile(pathIn(dataFolder), { address });
