import { randomUUID } from 'node:crypto';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import type { BridgeServer, Caller } from '#bridge/server';
import { readJsonFile, writeJsonFile } from '#platform/files';
import type { MissingReceipt, PageOptions } from '#shared/printing/printers';
import { isPlainObject } from '#shared/settings/merge';
import { explain } from '../failures';

/** The bytes for a registered printer, or a page for one of the system's. */
type ReceiptContent = { kind: 'bytes'; base64: string } | { kind: 'page'; html: string; options: PageOptions };

/** A receipt that is on its way. `label` names its document. */
interface SentReceipt {
  label: string;
  content: ReceiptContent;
}

type KeptReceipt = SentReceipt & MissingReceipt;

/** How long quitting waits for receipts that are on their way. */
const LAST_RECEIPTS_MS = 4000;

const NOT_DONE = 'TAVO was closed before it was done. Look at the paper, and print it again if it is missing there.';

export interface MissingReceipts {
  /** Waits for a print. If it fails when its page has gone, all other pages are told, and each that opens later. */
  watch<Result>(caller: Caller, receipt: SentReceipt, printing: Promise<Result>): Promise<Result>;
  list(): Promise<MissingReceipt[]>;
  /** If this fails too, the receipt is missing again, with the new reason. */
  printAgain(caller: Caller, id: string): Promise<void>;
  forget(id: string): Promise<void>;
  clear(): Promise<void>;
  /** Waits for the receipts on their way, and notes those that don't get done. */
  finish(): Promise<void>;
}

interface Options {
  dataFolder: string;
  bridge: BridgeServer;
  print(caller: Caller, content: ReceiptContent): Promise<unknown>;
}

/** The receipts that didn't print, and of which their own page could tell nobody. */
export function openMissingReceipts({ dataFolder, bridge, print }: Options): MissingReceipts {
  const path = join(dataFolder, 'missing-receipts.json');
  // A damaged file must not hide the receipts that go missing from now on.
  let all = readJsonFile(path).then(readKept, () => []);
  const list = async (): Promise<MissingReceipt[]> =>
    (await all).map(({ id, label, reason }) => ({ id, label, reason }));
  const change = async (edit: (before: KeptReceipt[]) => KeptReceipt[]): Promise<void> => {
    all = all.then(edit);
    bridge.push('printing:missing', await list());
    await writeJsonFile(path, await all);
  };
  const add = (receipt: KeptReceipt): Promise<void> => change((before) => [...before, receipt]);

  /** A missing receipt may also be printed with Ctrl+P. If that can't be noted, the user dismisses it by hand. */
  const forgetPrinted = async (printed: SentReceipt): Promise<void> => {
    if ((await all).some(({ label }) => label === printed.label))
      await change((before) => before.filter(({ label }) => label !== printed.label)).catch(() => undefined);
  };

  const onTheirWay = new Map<SentReceipt, Promise<unknown>>();
  const follow = <Result>(receipt: SentReceipt, printing: Promise<Result>): Promise<Result> => {
    onTheirWay.set(receipt, printing);
    return printing.finally(() => onTheirWay.delete(receipt));
  };

  return {
    async watch(caller, receipt, printing) {
      try {
        const result = await follow(receipt, printing);
        void forgetPrinted(receipt);
        return result;
      } catch (error) {
        if (!bridge.isConnected(caller)) await add({ ...receipt, id: randomUUID(), reason: explain(error) });
        throw error;
      }
    },
    list,
    async printAgain(caller, id) {
      let receipt: KeptReceipt | undefined;
      // Two windows may ask at once. Only the first one finds it.
      await change((before) => {
        receipt = before.find((one) => one.id === id);
        return before.filter((one) => one.id !== id);
      });
      if (!receipt) return;
      const found = receipt;
      await follow(found, print(caller, found.content)).catch((error: unknown) =>
        add({ ...found, reason: explain(error) }),
      );
    },
    forget: (id) => change((before) => before.filter((one) => one.id !== id)),
    clear: () => change(() => []),
    async finish() {
      await Promise.race([Promise.allSettled(onTheirWay.values()), sleep(LAST_RECEIPTS_MS)]);
      for (const receipt of onTheirWay.keys()) await add({ ...receipt, id: randomUUID(), reason: NOT_DONE });
    },
  };
}

const readKept = (stored: unknown): KeptReceipt[] => (Array.isArray(stored) ? stored.filter(isKept) : []);

const isKept = (value: unknown): value is KeptReceipt =>
  isPlainObject(value) &&
  ['id', 'label', 'reason'].every((key) => typeof value[key] === 'string') &&
  isPlainObject(value.content);
