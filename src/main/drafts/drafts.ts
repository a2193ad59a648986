import { join } from 'node:path';
import type { BridgeServer, Caller } from '#bridge/server';
import { readJsonFile, writeJsonFile } from '#platform/files';
import { LOST_DRAFTS, createDrafts, readDrafts, type Drafts, type KeptDraft } from '#shared/drafts/drafts';
import { systemClock } from '../clock/clock';
import type { Log } from '../log';
import { joinWrites } from '../settings/joinWrites';

interface HostDrafts extends Drafts<Caller> {
  /** Writes waiting changes now. */
  flush(): void;
  /** Takes in the file of another shop. */
  reload(): Promise<void>;
}

/** The drafts of all pages, in a file of their own: a backup of the shop holds no half-entered sale. */
export async function openDrafts(dataFolder: string, bridge: BridgeServer, log: Log): Promise<HostDrafts> {
  const path = join(dataFolder, 'drafts.json');
  const read = (): Promise<readonly KeptDraft[]> =>
    readJsonFile(path).then(readDrafts, (error: unknown) => {
      log.error({ err: error }, 'The open sales can not be read');
      return LOST_DRAFTS;
    });
  const stored = await read();
  let latest: readonly KeptDraft[] = stored;
  const writes = joinWrites(systemClock, () =>
    writeJsonFile(path, latest).catch((error: unknown) => log.warn({ err: error }, 'The open sales can not be kept')),
  );
  const drafts = createDrafts<Caller>(stored, {
    isOpen: (page) => bridge.isConnected(page),
    save(all) {
      latest = all;
      void writes.ask();
    },
  });
  return { ...drafts, flush: writes.flush, reload: async () => drafts.replaceAll(await read()) };
}

export function registerDraftsIpc(bridge: BridgeServer, drafts: Drafts<Caller>): void {
  bridge.register('drafts', {
    keep: (caller, draft) => drafts.keep(caller, draft),
    drop: (_caller, id) => drafts.drop(id),
    release: (_caller, id) => drafts.release(id),
    take: (caller, wanted) => drafts.take(caller, wanted),
    waiting: () => drafts.waiting(),
  });
}
