import { join } from 'node:path';
import { z } from 'zod';
import { readJsonFile, writeJsonFile } from '#platform/files';

/** No page can read or write it. */
const pathIn = (dataFolder: string): string => join(dataFolder, 'service.json');
/** That of the last start. Empty for the till's own. */
const SERVICE = z.object({ address: z.string() }).default({ address: '' });

/** The address of the till's service: the one that is `named`, or else the one of its last start. */
export const serviceOfTill = async (dataFolder: string, named: string | undefined): Promise<string> =>
  named ?? SERVICE.parse(await readJsonFile(pathIn(dataFolder))).address;

export const noteServiceOfTill = (dataFolder: string, address: string): Promise<void> =>
  writeJsonFile(pathIn(dataFolder), { address });
