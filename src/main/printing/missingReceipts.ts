import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { isNameIn } from '#basics/isNameIn';
import type { BridgeServer, Caller } from '#bridge/server';
import { readJsonFile, writeJsonFile } from '#platform/files';
import { PRINT_INTERRUPTED, receiptOfStored, type DueReceipt, type MissingReceipt } from '#shared/printing/dueReceipts';
import type { DocKey } from '#shared/records/documents';
import { DOC_KINDS } from '#shared/rules/documentKinds';
import { isPlainObject } from '#shared/settings/merge';
import { explain } from '../failures';

/** Why it is missing. A receipt on its first way to the printer has no reason yet. */
type ListedReceipt = DueReceipt &
  Partial<MissingReceipt> & {
    /** The id of the write that stores the document. */
    writeId?: string | undefined;
    /** The sign-in in which a page gave the reason. */
    saidIn?: string | undefined;
  };

/** Each change writes them all, and tells them to every page. After a day without a printer nobody wants more. */
const MOST_LISTED = 200;

/** How long quitting waits for receipts that are on their way. */
const LAST_RECEIPTS_MS = 4000;

type Why = Pick<MissingReceipt, 'reason' | 'mayHavePrinted'> & Pick<ListedReceipt, 'saidIn'>;

const PAGE_GONE: Why = { reason: 'Its window was closed before the receipt went to the printer.' };

/** Whoever is in next would take a sentence that somebody else has put into a page for TAVO's own. */
const SAID_TO_ANOTHER = 'It was not printed.';

const INTERRUPTED: Why = { reason: PRINT_INTERRUPTED, mayHavePrinted: true };

/** The printer may have the whole receipt, and nothing but the paper tells. */
export class UnclearPrint extends Error {}

/** Receipts are known by their labels: printing a document anew gives the receipt that was missing. */
export type MissingReceipts = ReturnType<typeof openMissingReceipts>;

interface Options {
  dataFolder: string;
  bridge: BridgeServer;
  /** Whether the books hold what this write was to store. */
  isStored(writeId: string): Promise<boolean>;
  /** Whether they hold a document of this number. */
  isInBooks(document: Pick<DueReceipt, 'docKey' | 'ref'>): Promise<boolean>;
  /** Whether there is a printer that receipts go to by themselves. Without one, none is missing. */
  hasPrinter(): Promise<boolean>;
  /** Whether whoever is signed in may print the receipt of such a document. Others don't hear of it. */
  mayPrint(docKey: DocKey): Promise<boolean>;
}

/** The receipts that are due, from the save of their document until they have printed. The list outlives the host. */
export function openMissingReceipts({ dataFolder, bridge, isStored, isInBooks, hasPrinter, mayPrint }: Options) {
  const path = join(dataFolder, 'missing-receipts.json');
  // A damaged file must not hide the receipts that go missing from now on.
  const read = (): Promise<ListedReceipt[]> =>
    readJsonFile(path)
      .then((stored) => readListed(stored, { isStored, hasPrinter }))
      .catch(() => []);
  let all = read();
  /** Who sees to a receipt at the moment. Nobody needs to be told of it yet. */
  let inHand = new Map<string, Caller | 'books' | 'printer'>();
  const unsettled = new Set<Promise<void>>();

  const list = async (): Promise<MissingReceipt[]> => {
    const listed = await all;
    // Mostly none is missing, and each sale tells the list several times.
    const kinds = [...new Set(listed.filter(isMissing).map(({ docKey }) => docKey))];
    const shown = new Set((await Promise.all(kinds.map(async (kind) => ((await mayPrint(kind)) ? kind : [])))).flat());
    return listed.flatMap(({ saidIn, ...receipt }) => {
      if (!isMissing(receipt) || inHand.has(receipt.label) || !shown.has(receipt.docKey)) return [];
      return saidIn === undefined || saidIn === bridge.shift.name ? receipt : { ...receipt, reason: SAID_TO_ANOTHER };
    });
  };
  const tell = async (): Promise<void> => bridge.push('printing:missing', await list());
  const change = async (edit: (before: ListedReceipt[]) => ListedReceipt[]): Promise<void> => {
    const before = await all;
    all = all.then(edit).then((after) => (after.length > MOST_LISTED ? after.slice(-MOST_LISTED) : after));
    await tell();
    if ((await all) !== before) await writeJsonFile(path, await all);
  };
  const remove = (labels: readonly string[]): Promise<void> =>
    change((before) => {
      const left = before.filter(({ label }) => !labels.includes(label));
      return left.length < before.length ? left : before;
    });

  const letGo = async (labels: readonly string[], whole?: Why): Promise<void> => {
    const why = whole && { saidIn: undefined, ...whole, reason: whole.reason.slice(0, LONGEST_TEXT) };
    if (labels.length === 0) return tell();
    for (const label of labels) inHand.delete(label);
    await change((before) =>
      before
        .map((receipt) => (why && labels.includes(receipt.label) ? { ...receipt, ...why } : receipt))
        .filter((receipt) => isMissing(receipt) || !labels.includes(receipt.label)),
    );
  };
  /** Waits for a print and notes how it went. If that can't be noted, the user prints or dismisses it by hand. */
  const settle = async (label: string, printing: Promise<unknown>): Promise<void> => {
    const shops = inHand;
    shops.set(label, 'printer');
    void tell();
    try {
      await printing;
    } catch (error) {
      if (shops !== inHand) return;
      const why: Why = { reason: explain(error), ...(error instanceof UnclearPrint && { mayHavePrinted: true }) };
      return letGo([label], why).catch(() => undefined);
    }
    // Another shop may have a receipt of that name.
    if (shops !== inHand) return;
    await remove([label]).catch(() => undefined);
    inHand.delete(label);
  };
  const beforeQuitting = (work: Promise<void>): Promise<void> => {
    unsettled.add(work);
    return work.finally(() => unsettled.delete(work));
  };
  const heldBy = (page: Caller): string[] => [...inHand].flatMap(([label, holder]) => (holder === page ? label : []));

  const letGoOfGone = async (page: Caller): Promise<void> => {
    if (heldBy(page).length === 0) return;
    const why = (await hasPrinter()) ? PAGE_GONE : undefined;
    // Another page may have taken some of them over meanwhile.
    await letGo(heldBy(page), why);
  };

  const followed = new WeakSet<Caller>();
  const hand = (page: Caller, labels: readonly string[]): void => {
    for (const label of labels) inHand.set(label, page);
    if (followed.has(page)) return;
    followed.add(page);
    page.onGone(() => void beforeQuitting(letGoOfGone(page)).catch(() => undefined));
  };
  /** A page may close right after its call, and before the call is run. */
  const letGoIfGone = async (page: Caller): Promise<void> => {
    if (!bridge.isConnected(page)) await letGoOfGone(page);
  };

  return {
    /** Stores a document whose receipt is printed next. `store` has to run `list` right before it changes the books. */
    async whileStoring<Answer>(
      page: Caller,
      receipt: DueReceipt & { writeId?: string | undefined },
      store: (list: () => Promise<void>) => Promise<Answer>,
    ): Promise<Answer> {
      const { label } = receipt;
      const listed = async (): Promise<void> => {
        // An earlier version of the document may be printing.
        if (inHand.get(label) !== 'printer') inHand.set(label, 'books');
        await change((before) => {
          const earlier = before.find((one) => one.label === label);
          return [...before.filter((one) => one !== earlier), { ...earlier, ...receipt, savedAt: Date.now() }];
        }).catch(() => undefined); // No sale fails for the note of its receipt.
      };
      try {
        return await store(listed);
      } catch (error) {
        // The page may try another number at once, and then this one belongs to another till's sale.
        if (inHand.get(label) === 'books') await letGo([label]).catch(() => undefined);
        throw error;
      } finally {
        if (inHand.get(label) === 'books') {
          hand(page, [label]);
          void letGoIfGone(page).catch(() => undefined);
        }
      }
    },
    /** Lists a receipt that the page is about to print. If the page goes before it has printed, it is missing. */
    async noteDue(page: Caller, receipt: DueReceipt): Promise<void> {
      // The next person would read of sales that never were.
      if (receipt.label !== receiptOfStored(receipt).label || !isNumber(receipt) || !(await isInBooks(receipt)))
        throw new Error('That is no receipt.');
      if (inHand.get(receipt.label) !== 'printer') hand(page, [receipt.label]);
      await change((before) => (before.some(({ label }) => label === receipt.label) ? before : [...before, receipt]));
      await letGoIfGone(page);
    },
    /** Waits for a print. A receipt that has printed leaves the list; one that failed is missing. */
    async watch<Result>(label: string, printing: Promise<Result>): Promise<Result> {
      await beforeQuitting(settle(label, printing));
      return printing;
    },
    /** These aren't printed after all. Without a reason they are missing only if they were. Answers whether all are. */
    async giveUp(page: Caller, labels: readonly string[], reason?: string): Promise<boolean> {
      const held = heldBy(page);
      await letGo(
        labels.filter((label) => held.includes(label)),
        reason === undefined ? undefined : { reason, saidIn: bridge.shift.name },
      );
      const missing = await list();
      return labels.every((label) => missing.some((receipt) => receipt.label === label));
    },
    list,
    /** Hands all missing receipts to the page, which prints them. Of two pages that ask at once, only one gets them. */
    async take(page: Caller): Promise<MissingReceipt[]> {
      const missing = await list();
      // Another page may have taken them while the list was read.
      const free = missing.filter(({ label }) => !inHand.has(label));
      hand(
        page,
        free.map(({ label }) => label),
      );
      await tell();
      await letGoIfGone(page);
      return free;
    },
    forget: async (labels: readonly string[]): Promise<void> =>
      remove((await list()).flatMap(({ label }) => (labels.includes(label) ? label : []))),
    clear: () => change(() => []),
    /** Takes in the list of another shop. What is still on its way belongs to the former one, whose list holds it. */
    async reload(): Promise<void> {
      inHand = new Map();
      all = read();
      await tell();
    },
    /** Waits for the receipts on their way. Those that don't get done stay on the list. */
    finish: async () => void (await Promise.race([Promise.all(unsettled), sleep(LAST_RECEIPTS_MS)])),
  };
}

const isMissing = (receipt: ListedReceipt): receipt is MissingReceipt => receipt.reason !== undefined;

/**
 * Nobody can tell whether a receipt that was on its way when the host ended has printed. If the host ended before it
 * stored the document, there is no receipt.
 */
async function readListed(
  stored: unknown,
  { isStored, hasPrinter }: Pick<Options, 'isStored' | 'hasPrinter'>,
): Promise<ListedReceipt[]> {
  const wasDue = async ({ writeId }: ListedReceipt): Promise<boolean> =>
    (writeId === undefined || (await isStored(writeId).catch(() => true))) && hasPrinter();
  const missing: ListedReceipt[] = [];
  for (const receipt of Array.isArray(stored) ? stored.filter(isListed) : []) {
    // Whoever starts TAVO anew may read it before they see who is still in.
    if (receipt.saidIn !== undefined) missing.push({ ...receipt, reason: SAID_TO_ANOTHER, saidIn: undefined });
    else if (isMissing(receipt)) missing.push(receipt);
    else if (await wasDue(receipt)) missing.push({ ...receipt, ...INTERRUPTED });
  }
  return missing;
}

/** All pages show them in front of everything else. */
const LONGEST_TEXT = 300;
const isShort = (value: unknown): value is string => typeof value === 'string' && value.length <= LONGEST_TEXT;

/** Of a number nobody can make a sentence. */
const isNumber = ({ ref }: DueReceipt): boolean => /^\S{1,40}$/.test(ref);

const isListed = (value: unknown): value is ListedReceipt =>
  isPlainObject(value) &&
  isShort(value.label) &&
  isShort(value.ref) &&
  isNameIn(DOC_KINDS, value.docKey) &&
  (value.reason === undefined || isShort(value.reason));
