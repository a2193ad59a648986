import { setTimeout as sleep } from 'node:timers/promises';
import type { Database } from 'better-sqlite3';
import { forgetOldest } from '#basics/forgetOldest';
import { SerialQueue } from '#basics/serialQueue';
import type { AreaHandlers } from '#bridge/channels';
import { LOAD_ANEW } from '#bridge/protocol';
import type { BridgeServer, Caller } from '#bridge/server';
import { CallsHere, fetchBy } from '#platform/callHere';
import type { Secrets } from '#platform/secrets';
import type { ErpExecutor } from '#shared/db/executor';
import { Books } from '#shared/erp/books/books';
import { IS_PROFORMA } from '#shared/erp/codes';
import { checkWrite } from '#shared/erp/checks/checkWrite';
import { OTHER_DOCUMENT } from '#shared/erp/checks/namedRows';
import { largestSaleNumber } from '#shared/erp/read/saleNumbers';
import { hydrateFiscalYearClose } from '#shared/erp/read/money';
import { readStored } from '#shared/erp/read/storedDocument';
import { NumberTakenError } from '#shared/erp/write/documentRows';
import { calledByWhatTheyMove } from '#shared/erp/write/soldUnits';
import { isSound } from '#shared/erp/write/soundDocument';
import { isStoredWrite } from '#shared/erp/write/storedWrites';
import { isImport, needToEdit, needsOfWrite } from '#shared/erp/writeNeeds';
import type { ErpWriteOp } from '#shared/erp/writeOp';
import type { Need } from '#shared/permissions/needs';
import type { DocKey, LedgerDraft, LedgerSource, NonLedgerDraft, StoredDoc } from '#shared/records/documents';
import { num } from '#shared/records/values';
import { dbDateToDisplay, todayStr } from '#shared/rules/dates';
import { openPeriod } from '#shared/rules/openYear';
import { DOC_KINDS, isPayment, isReturn } from '#shared/rules/documentKinds';
import { formatReference, numberingOf, referenceNumber } from '#shared/rules/numbering';
import { sellsWithoutStock } from '#shared/rules/stock';
import { DEFAULTS } from '#shared/settings/defaults';
import { mergeIn } from '#shared/settings/merge';
import { putSecrets } from '#shared/settings/secrets';
import { LARGEST_NUMBER, type HostSettings } from '#shared/settings/settings';
import { reportsSales } from '#shared/settings/taxReporting';
import { taxRatesIn, taxRatesOf } from '#shared/rules/prices';
import type { TaxSubmitResult } from '#shared/tax/invoice';
import { srbTaxRate } from '#shared/tax/srbTaxRate';
import { submitTaxInvoice } from '#shared/tax/submit';
import { receiptOfStored, type DueReceipt } from '#shared/printing/dueReceipts';
import { systemClock, type Clock } from '../clock/clock';
import { createExecutor } from '../db/executor';
import type { Log } from '../log';
import type { MissingReceipts } from '../printing/missingReceipts';
import type { InterruptedWrites } from './interruptedWrites';
import { storeWithLog } from './itemDeletionLog';

/** Nothing else runs while the books are read. So after a long answer all else has its time, mostly while the page takes it in. */
const LONG_MS = 50;
const LONGEST_REST_MS = 500;

/** The shop's books in the host: answers the pages' requests and tells all other pages what a write has changed. */
export class ErpService extends Books<Caller> {
  private readonly questions = new SerialQueue(() => this.rest);
  private rest: Promise<void> = Promise.resolve();

  constructor(
    getDb: () => Database,
    private readonly bridge: Pick<BridgeServer, 'pushExcept' | 'isLoadedFor'>,
    log: Pick<Log, 'info' | 'warn' | 'error'>,
    clock: Clock = systemClock,
  ) {
    super({
      executor: createExecutor(getDb),
      tell: (delta, answered) => bridge.pushExcept(answered, 'erp:changed', delta),
      answersSent: () => new Promise((resolve) => setImmediate(resolve)),
      pause: (ms) => new Promise((resolve) => clock.after(ms, () => resolve())),
      logFailure: (error, text) => log.error({ err: error }, text),
      store: storeWithLog(log),
    });
  }

  readonly handlers: Omit<AreaHandlers<'erp', Caller>, 'reportSale' | 'takeInterrupted'> = {
    hydrate: (caller, known) => this.answer(caller, () => this.hydrate(caller, known)),
    historyKeys: (caller, part) => this.answer(caller, () => this.historyKeys(part)),
    // The slices of a load wait for sales, and other questions don't wait for them.
    historySlice: (caller, table, keys) =>
      this.answer(caller, () => this.historySlice(table, keys), 'to' in keys ? 'load' : ''),
    largestSaleNumber: (_caller, prefix) => this.largestSaleNumber(prefix),
    itemNames: (caller, document) => this.answer(caller, () => this.itemNames(document)),
    countNaming: (caller, named, id) => this.answer(caller, () => this.countNaming(named, id)),
    write: (page, op, createdBy, writeId) => this.write(op, { page, createdBy, writeId }),
    isStored: (_caller, writeId) => this.isStored(writeId),
    reset: (caller) => this.reset(caller),
  };

  /** Asks the books one question at a time, so that no sale waits for more, and none for a page that has gone. */
  private answer<T>({ id }: Caller, ask: () => Promise<T>, key?: string): Promise<T> {
    return this.questions.run(async () => {
      if (!this.bridge.isLoadedFor(id)) throw new Error(LOAD_ANEW);
      const began = performance.now();
      const answer = await ask();
      const took = performance.now() - began;
      if (took > LONG_MS) this.rest = sleep(Math.min(took, LONGEST_REST_MS));
      return answer;
    }, key);
  }
}

interface Writers {
  userId(): Promise<number | undefined>;
  /** Answers a check that fails unless whoever is signed in now meets all needs. */
  judge(): Promise<(needs: readonly Need[]) => Promise<void>>;
  /** Whether the books here have all that the shop's other tills had sent. */
  hasShopsBooks(): Promise<boolean>;
  /** Whether a document that is being entered has this id. */
  isOpenDraft(id: string): boolean;
  interrupted: InterruptedWrites;
}

/** A page could name any person, or sell what isn't there. So the host goes by what it knows, whoever writes. */
export const registerErpIpc = (
  bridge: BridgeServer,
  erp: ErpService,
  { userId, judge, hasShopsBooks, isOpenDraft, interrupted }: Writers,
  { whileStoring }: Pick<MissingReceipts, 'whileStoring'>,
  getSettings: () => HostSettings,
  secrets: Pick<Secrets, 'all'>,
): { reportsDone(): Promise<void> } => {
  const submit = async (ref: string): Promise<TaxSubmitResult | null> => {
    const own = putSecrets(getSettings(), Object.fromEntries(await secrets.all()));
    return erp.reportSale(ref, (sale) => submitTaxInvoice(sale, mergeIn(DEFAULTS, own), fetchBy(new CallsHere())));
  };
  const underWay = new Map<string, ReturnType<typeof submit>>();
  const report = (ref: string): ReturnType<typeof submit> => {
    const known = underWay.get(ref);
    if (known) return known;
    const answer = submit(ref);
    underWay.set(ref, answer);
    answer.catch(() => undefined).finally(() => underWay.delete(ref));
    return answer;
  };
  const reportLatest = async (): Promise<void> => {
    const { prefix, refOf } = numbersOf(getSettings(), 'sale-invoices');
    const latest = await largestSaleNumber(erp.executor, prefix);
    if (latest > 0) await report(refOf(latest));
  };
  // The power may have failed between the latest sale of this till and its report. One that was tried says so, and is left.
  reportLatest().catch(() => undefined);
  /** What the tax authority has said of each sale, until its page asks. */
  const reports = new Map<string, ReturnType<typeof report>>();
  bridge.register('erp', {
    ...erp.handlers,
    async write(page, asked, _claimed, writeId) {
      // When its turn comes, somebody else may be signed in.
      const [createdBy, assertMay] = await Promise.all([userId(), judge()]);
      const checked = async (): Promise<ErpWriteOp> => {
        // Whoever goes on with an open document would hear that it is stored already.
        if (writeId && !('draft' in asked) && isOpenDraft(writeId))
          throw new Error('Nothing was saved: this came as something else that is open. Load the page anew.');
        const kindOf = async (source: LedgerSource) => (await documentAt(erp.executor, source))?.docKey;
        await assertMay(await needsOfWrite(asked, kindOf));
        const may = (need: Need) =>
          assertMay([need]).then(
            () => true,
            () => false,
          );
        // It would close a year that begins with what was entered here.
        if (asked.kind === 'closeFiscalYear' && !(await hasShopsBooks()))
          throw new Error(
            "This computer doesn't have all of the shop's books yet. Sync first, and then close the year.",
          );
        const [settings, toEdit] = [getSettings(), needToEdit(asked.kind)];
        return {
          ...withShopsRules(await asEntered(erp.executor, asked, settings, (ref) => underWay.has(ref)), settings),
          onlyAdds: toEdit !== undefined && !(await may(toEdit)),
          onlyToday: !(await may('owner')) && !(await hasShopsBooks()),
        };
      };
      const store = (list?: () => Promise<void>) =>
        erp.write(asked, {
          ...{ page, createdBy, writeId },
          async check() {
            // A repeat finds the books as the first try has left them, and changes nothing.
            if (writeId && (await isStoredWrite(erp.executor, writeId))) return asked;
            const op = await checked();
            await list?.();
            // As soon as it is stored, as its page may be gone by then.
            if (op.kind === 'postLedgerTxn' && op.draft.taxAuthorityPending) {
              const answer = report(op.draft.ref);
              answer.catch(() => undefined);
              reports.set(op.draft.ref, answer);
              forgetOldest(reports);
            }
            return op;
          },
        });
      const receipt = receiptAfter(asked);
      const run = () => (receipt ? whileStoring(page, { ...receipt, writeId }, store) : store());
      // A draft is kept until it is stored, so its writer hears of it anyway.
      if (!writeId || isOpenDraft(writeId)) return run();
      return interrupted.whileStoring(page, { op: asked, writer: createdBy, writeId }, run);
    },
    isStored: async (_page, writeId, isOwn) => erp.isStored(writeId, isOwn ? await userId() : undefined),
    takeInterrupted: async () => interrupted.take(await userId()),
    async reportSale(_page, ref) {
      const answer = reports.get(ref) ?? report(ref);
      reports.delete(ref);
      return answer;
    },
  });
  return { reportsDone: async () => void (await Promise.allSettled(underWay.values())) };
};

/** What is entered, by what the host knows of it. Imports bring other days and numbers. */
async function asEntered(
  executor: ErpExecutor,
  op: ErpWriteOp,
  settings: HostSettings,
  isBeingReported: (ref: string) => boolean,
): Promise<ErpWriteOp> {
  if (op.kind === 'closeFiscalYear') await assertOpenYear(executor, op);
  if (op.kind === 'createExpense') {
    const last = await lastNumber(executor, 'expenses', 'EXP', 'reference');
    return { ...op, form: { ...op.form, ref: formatReference('EXP', last + 1) } };
  }
  const before = 'source' in op && op.source ? await documentAt(executor, op.source) : undefined;
  const isUntold =
    before && 'taxAuthorityStatus' in before && before.taxAuthorityStatus === 'pending' && !before.taxAuthorityError;
  // The authority would hear of something else, or of nothing, and the books would say that it has heard of the sale.
  if (isUntold && isBeingReported(before.ref))
    throw new Error('The tax authority is about to hear of this sale. Try again in a moment.');
  if (!('draft' in op)) return op;
  if (isImport(op)) {
    assertNextIsExact(op.draft.ref);
    return op;
  }
  if (op.source) {
    if (!before) {
      // It says best what is gone.
      await checkWrite(executor, op);
      throw new Error(OTHER_DOCUMENT);
    }
    // Whoever may edit a bill needn't be allowed to delete it, nor to make it of an offer that nobody owes.
    if (before.docKey !== op.draft.docKey || op.converts)
      throw new Error('Nothing was saved: this was another kind of document. Load the page anew.');
    assertSound(op, before);
    const isSameNumber = before.ref === op.draft.ref || isNumberedByBooks(op.draft);
    if (!isSameNumber || (before.date !== op.draft.date && !settings.toggles.txn_backdate))
      throw new Error('Nothing was saved: a correction keeps the number and the day. Load the page anew.');
    await assertTaxed(executor, op.draft, settings, before);
    const items = await calledByWhatTheyMove(executor, op.draft.items, before.items);
    // While the sums of a bill tell its rate, it names none. From some paisas, any could be named, and then hold for other sums.
    const isTold = before.total === op.draft.total && !taxRatesIn(before).some(Boolean);
    return withDraft(op, { items, ...(isTold && { taxRate: 0 }) });
  }
  assertSound(op);
  if (!op.converts) await assertTaxed(executor, op.draft, settings);
  await assertNumberFollows(executor, op.draft, settings);
  // What is converted keeps the day and the lines of the offer.
  if (op.converts) return op;
  // Unless the shop lets people choose the day.
  const date = settings.toggles.txn_backdate ? op.draft.date : todayStr();
  return withDraft(op, { items: await calledByWhatTheyMove(executor, op.draft.items), date });
}

/** The next document gets the number after the largest one, and must be able to have it, and so on. */
function assertNextIsExact(ref: string): void {
  const number = Number(/\d+$/.exec(ref)?.[0]);
  if (number > LARGEST_NUMBER && Number.isSafeInteger(number))
    throw new Error(`No number can follow ${ref}. Give this document a smaller one, and import it again.`);
}

async function documentAt(executor: ErpExecutor, source: LedgerSource): Promise<StoredDoc | undefined> {
  const { posted, offered } = await readStored(executor, source);
  return posted ?? offered;
}

const withDraft = (op: ErpWriteOp & { draft: object }, changes: Partial<LedgerDraft>): ErpWriteOp =>
  ({ ...op, draft: { ...op.draft, ...changes } }) as typeof op;

/** All later years follow the closed one, and the latest closing holds: one of an earlier time would open years again. */
async function assertOpenYear(
  executor: ErpExecutor,
  { periodStart, periodEnd }: Extract<ErpWriteOp, { kind: 'closeFiscalYear' }>,
): Promise<void> {
  const closed = await hydrateFiscalYearClose(executor);
  const open = openPeriod(closed, closed ? [] : await daysOfDocuments(executor));
  if (open.start !== periodStart || open.end !== periodEnd)
    throw new Error(
      `The year that is open is from ${open.start} to ${open.end}. Load the page anew, and close that one.`,
    );
}

/** Of those that move stock or money. */
async function daysOfDocuments(exec: ErpExecutor): Promise<string[]> {
  const days = await exec.query<{ date: string }>(
    `SELECT date FROM sales WHERE NOT ${IS_PROFORMA} UNION SELECT date FROM purchases UNION SELECT date FROM deposits`,
  );
  return days.map(({ date }) => dbDateToDisplay(date));
}

function assertSound(...document: Parameters<typeof isSound>): void {
  if (!isSound(...document))
    throw new Error(
      'Nothing was saved: the sums of this document are not its own. Choose how it was paid, or load the page anew.',
    );
}

/** Several windows may take their numbers at the same moment, and documents may be deleted meanwhile. */
const LARGEST_GAP = 10;

/** Payments get their number when they are stored. */
const isNumberedByBooks = ({ docKey, ref }: LedgerDraft | NonLedgerDraft): boolean => isPayment(docKey) && ref === '';

const numbersOf = (settings: HostSettings, docKey: DocKey) =>
  numberingOf(mergeIn(DEFAULTS, settings), docKey, DEFAULTS.docNumberFormats[docKey]?.prefix);

/** Each document gets the number after the largest one, as the shop writes it, so that none passes for another. */
async function assertNumberFollows(
  executor: ErpExecutor,
  draft: LedgerDraft | NonLedgerDraft,
  settings: HostSettings,
): Promise<void> {
  if (isNumberedByBooks(draft)) return;
  const { docKey, ref } = draft;
  const { prefix, start, refOf } = numbersOf(settings, docKey);
  const number = referenceNumber(ref, prefix);
  if (isPayment(docKey) || number === 0 || ref !== refOf(number))
    throw new Error(`That is no number of this shop's, which are like ${refOf(start)}. Save it again.`);
  const { table } = DOC_KINDS[docKey];
  if (table === 'sales') {
    // A gap tells that a sale was deleted. Its page then asks for the next number.
    if (number !== Math.max(start, (await largestSaleNumber(executor, prefix)) + 1)) throw new NumberTakenError(ref);
  } else if (number > Math.max(start, await lastNumber(executor, table, prefix)) + LARGEST_GAP)
    throw new Error(`The number ${ref} is far above that of the last one. Give this document the next number.`);
}

/**
 * The largest number of all documents with this prefix: lists that are imported may begin with the newest. It leaves out those that
 * the numbering passes over.
 */
async function lastNumber(exec: ErpExecutor, table: string, prefix: string, column = 'reference_no'): Promise<number> {
  const [last] = await exec.query<{ number: number | null }>(
    `SELECT max(CAST(digits AS INTEGER)) AS number FROM (
      SELECT ltrim(substr(${column}, length(?) + 1), '-') AS digits FROM ${table}
      WHERE substr(${column}, 1, length(?)) = ? COLLATE NOCASE)
    WHERE digits GLOB '[0-9]*' AND digits NOT GLOB '*[^0-9]*' AND CAST(digits AS INTEGER) < ${Number.MAX_SAFE_INTEGER}`,
    [prefix, prefix, prefix],
  );
  return last?.number ?? 0;
}

/** What follows from the shop's settings. Only the till refuses a sale for its stock: an edited one has left the shelf already. */
function withShopsRules(op: ErpWriteOp, settings: HostSettings): ErpWriteOp {
  if (op.kind !== 'postLedgerTxn') return op;
  const isNew = !op.source && !op.converts;
  const allowNegativeStock = sellsWithoutStock(settings);
  const onlyInStock = !allowNegativeStock && !op.source && op.draft.isFromTill === true;
  const taxAuthorityPending =
    isNew && !isImport(op) && op.draft.docKey === 'sale-invoices' && reportsSales(settings.taxIntegration);
  return { ...op, draft: { ...op.draft, allowNegativeStock, onlyInStock, taxAuthorityPending } };
}

/**
 * Each tax is one of the shop's, or on a sale the one that SRB sets. A correction may keep what was stored. A return may have a part
 * of what was paid.
 */
async function assertTaxed(
  executor: ErpExecutor,
  draft: LedgerDraft | NonLedgerDraft,
  settings: HostSettings,
  stored?: StoredDoc,
): Promise<void> {
  const { docKey, total, subtotal = total, discount = 0, tax = 0, paymentMethod } = draft;
  const { taxIntegration, taxRates } = mergeIn(DEFAULTS, settings);
  const isSetBySrb =
    docKey === 'sale-invoices' && reportsSales(taxIntegration) && taxIntegration.integrationType === 'SRB';
  const set = isSetBySrb ? [srbTaxRate(taxIntegration, paymentMethod ?? 'cash')] : taxRates.map(({ rate }) => rate);
  // Of a smaller bill, the paisas don't tell its rate.
  const isKnown = stored && (stored.total >= 100 || stored.total === total || taxRatesIn(stored).some(Boolean));
  const was = isKnown ? taxRatesOf(stored) : [];
  if (isSetBySrb && [...set, ...was].every((rate) => Math.abs(((subtotal - discount) * rate) / 100 - tax) > 0.02))
    throw new Error(`Nothing was saved: SRB's tax on this sale is ${set[0]}%. Load the page anew.`);
  const known = [0, ...set, ...was];
  const unknown = taxRatesIn(draft).filter((rate) => !known.includes(rate));
  if (unknown.length === 0) return;
  const highest = Math.max(...unknown);
  if (isReturn(docKey) && highest <= 0.01 + Math.max(...known, await highestTaxOn(executor, draft))) return;
  throw new Error(`Nothing was saved: this shop has no tax of ${highest}%. Choose the tax anew.`);
}

/** In percent, on the bills that had one of these items. */
async function highestTaxOn(exec: ErpExecutor, { items }: Pick<LedgerDraft, 'items'>): Promise<number> {
  const ids = JSON.stringify(items.map(({ itemId }) => itemId));
  const paid = (lines: string, bills: string, bill: string): string =>
    `SELECT max(CAST(coalesce(line.tax, 0) AS REAL), CAST(coalesce(order_tax_id, 0) AS REAL),
        -- Of a smaller bill, the paisas don't tell its rate.
        iif(total - coalesce(total_discount, 0) >= 100, coalesce(total_tax, 0) * 100 / (total - coalesce(total_discount, 0)), 0)) AS rate
      FROM ${lines} AS line JOIN ${bills} AS bill ON bill.id = ${bill} WHERE product_id IN (SELECT value FROM json_each(?))`;
  const [highest] = await exec.query<{ rate: number | null }>(
    `SELECT max(rate) AS rate FROM (${paid('sale_items', 'sales', 'line.sale_id')} UNION ALL ${paid('purchase_items', 'purchases', 'line.purchase_id')})`,
    [ids, ids],
  );
  return num(highest?.rate);
}

/** The receipt that prints as soon as this is stored. The books number new payments themselves, so theirs has no name yet. */
function receiptAfter(op: ErpWriteOp): DueReceipt | undefined {
  if (op.kind !== 'postLedgerTxn' && op.kind !== 'postNonLedgerDoc') return undefined;
  const { docKey, ref, receipt } = op.draft;
  const isFromTill = 'isFromTill' in op.draft && op.draft.isFromTill;
  return receipt && ref ? { ...receiptOfStored({ docKey, ref }), received: receipt.received, isFromTill } : undefined;
}
