import type { Database } from 'better-sqlite3';
import type { AreaHandlers } from '#bridge/channels';
import type { BridgeServer, Caller } from '#bridge/server';
import type { Secrets } from '#platform/secrets';
import type { ErpExecutor } from '#shared/db/executor';
import { Books } from '#shared/erp/books/books';
import { largestSaleNumber } from '#shared/erp/read/saleNumbers';
import { calledByWhatTheyMove } from '#shared/erp/write/soldUnits';
import type { ErpWriteOp } from '#shared/erp/writeOp';
import { parseDmy } from '#shared/rules/dates';
import { DOC_KINDS, isPayment } from '#shared/rules/documentKinds';
import { largestNumber } from '#shared/rules/numbering';
import { sellsWithoutStock } from '#shared/rules/stock';
import { DEFAULTS } from '#shared/settings/defaults';
import { mergeIn } from '#shared/settings/merge';
import { putSecrets } from '#shared/settings/secrets';
import type { HostSettings } from '#shared/settings/settings';
import { reportsSales } from '#shared/settings/taxReporting';
import { submitTaxInvoice } from '#shared/tax/submit';
import { receiptOfStored, type DueReceipt } from '#shared/printing/dueReceipts';
import { systemClock, type Clock } from '../clock/clock';
import { createExecutor } from '../db/executor';
import type { Log } from '../log';
import type { MissingReceipts } from '../printing/missingReceipts';
import { storeWithLog } from './itemDeletionLog';

/** The shop's books in the host: answers the pages' requests and tells all other pages what a write has changed. */
export class ErpService extends Books<Caller> {
  constructor(
    getDb: () => Database,
    bridge: Pick<BridgeServer, 'pushExcept'>,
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

  readonly handlers: Omit<AreaHandlers<'erp', Caller>, 'reportSale'> = {
    hydrate: (caller, known) => this.hydrate(caller, known),
    historyKeys: (_caller, part) => this.historyKeys(part),
    historySlice: (_caller, table, keys) => this.historySlice(table, keys),
    largestSaleNumber: (_caller, prefix) => this.largestSaleNumber(prefix),
    itemNames: (_caller, document) => this.itemNames(document),
    write: (page, op, createdBy, writeId) => this.write(op, { page, createdBy, writeId }),
    isStored: (_caller, writeId) => this.isStored(writeId),
    reset: (caller) => this.reset(caller),
  };
}

interface Writers {
  userId(): Promise<number | undefined>;
  mayImport(): Promise<boolean>;
  /** Whether a document that is being entered has this id. */
  isOpenDraft(id: string): boolean;
}

/**
 * A page could say that anybody is writing, that the shop sells what it hasn't got, or that a sale is none for the tax
 * authority. So the host goes by what it knows.
 */
export const registerErpIpc = (
  bridge: BridgeServer,
  erp: ErpService,
  { userId, mayImport, isOpenDraft }: Writers,
  { whileStoring }: Pick<MissingReceipts, 'whileStoring'>,
  getSettings: () => HostSettings,
  secrets: Pick<Secrets, 'all'>,
): void =>
  bridge.register('erp', {
    ...erp.handlers,
    async write(page, asked, _claimed, writeId) {
      const settings = getSettings();
      const isImporter = await mayImport();
      // Whoever goes on with an open document would hear that it is stored already.
      if (writeId && (writeId.length > LONGEST_ID || (!('draft' in asked) && isOpenDraft(writeId))))
        throw new Error('Nothing was saved: this came as something else that is open. Load the page anew.');
      if (!isImporter) {
        assertOfToday(asked, settings);
        await assertNumberFollows(erp, asked, settings);
      }
      const said = isImporter ? asked : await withUnitRule(erp, withTaxRule(asked, settings));
      const op = withStockRule(said, sellsWithoutStock(settings));
      const createdBy = await userId();
      const store = (before?: () => Promise<void>) => erp.write(op, { page, createdBy, writeId, before });
      const receipt = receiptAfter(op);
      return receipt ? whileStoring(page, { ...receipt, writeId }, store) : store();
    },
    async reportSale(_page, ref) {
      const own = putSecrets(getSettings(), Object.fromEntries(await secrets.all()));
      return erp.reportSale(ref, (sale) => submitTaxInvoice(sale, mergeIn(DEFAULTS, own)));
    },
  });

const LONGEST_ID = 100;

/** A sale that is saved around midnight, or again after the program was closed for a night. */
const DAYS_LATE = 2;

/** Unless the shop lets people choose the day. What is converted keeps that of the offer. */
function assertOfToday(op: ErpWriteOp, { toggles }: HostSettings): void {
  if (toggles.txn_backdate || !('draft' in op) || op.source || op.converts) return;
  if (Math.abs(parseDmy(op.draft.date) - Date.now()) > DAYS_LATE * 86_400_000)
    throw new Error(`This shop's documents are of today, and this one is of ${op.draft.date}. Load the page anew.`);
}

/** Several tills may take their numbers at the same moment, and documents may be deleted meanwhile. */
const LARGEST_GAP = 1000;

/** Each document gets the number after the largest one. After the last number of all, nobody could store any more. */
async function assertNumberFollows(
  { executor }: ErpService,
  op: ErpWriteOp,
  { docNumberFormats }: HostSettings,
): Promise<void> {
  // The books number payments themselves.
  if (!('draft' in op) || op.source || isPayment(op.draft.docKey)) return;
  const { docKey, ref } = op.draft;
  const [, prefix = '', digits] = /^(.*?)-?(\d+)$/.exec(ref) ?? [];
  const isNear = (last: number): boolean => Number(digits) <= last + LARGEST_GAP;
  if (digits === undefined || isNear(docNumberFormats?.[docKey]?.startNumber ?? 0)) return;
  const { table } = DOC_KINDS[docKey];
  if (!isNear(await (table === 'sales' ? largestSaleNumber(executor, prefix) : lastNumber(executor, table, prefix))))
    throw new Error(`The number ${ref} is far above that of the last one. Give this document the next number.`);
}

/** The largest number among the latest documents with this prefix. */
async function lastNumber(exec: ErpExecutor, table: string, prefix: string): Promise<number> {
  const latest = await exec.query<{ ref: string }>(
    `SELECT reference_no AS ref FROM ${table} WHERE substr(reference_no, 1, length(?)) = ? COLLATE NOCASE
      ORDER BY id DESC LIMIT ${LARGEST_GAP}`,
    [prefix, prefix],
  );
  return largestNumber(prefix, latest);
}

/** Only the till refuses a sale for its stock. An edited one has left the shelf already. */
const withStockRule = (op: ErpWriteOp, allowNegativeStock: boolean): ErpWriteOp =>
  op.kind === 'postLedgerTxn'
    ? {
        ...op,
        draft: {
          ...op.draft,
          allowNegativeStock,
          onlyInStock: !allowNegativeStock && !op.source && op.draft.isFromTill === true,
        },
      }
    : op;

/** Only an import brings sales that were reported elsewhere, or never had to be. */
function withTaxRule(op: ErpWriteOp, { taxIntegration }: HostSettings): ErpWriteOp {
  const isNewSale = op.kind === 'postLedgerTxn' && op.draft.docKey === 'sale-invoices' && !op.source && !op.converts;
  return isNewSale ? { ...op, draft: { ...op.draft, taxAuthorityPending: reportsSales(taxIntegration) } } : op;
}

/** Stored lines keep the units that they were entered in. Only an import brings units that the items have no more. */
async function withUnitRule({ executor }: ErpService, op: ErpWriteOp): Promise<ErpWriteOp> {
  if (!('draft' in op) || op.source || op.converts) return op;
  const items = await calledByWhatTheyMove(executor, op.draft.items);
  return { ...op, draft: { ...op.draft, items } } as typeof op;
}

/** The receipt that prints as soon as this is stored. The books number new payments themselves, so theirs has no name yet. */
function receiptAfter(op: ErpWriteOp): DueReceipt | undefined {
  if (op.kind !== 'postLedgerTxn' && op.kind !== 'postNonLedgerDoc') return undefined;
  const { docKey, ref, receipt } = op.draft;
  const isFromTill = 'isFromTill' in op.draft && op.draft.isFromTill;
  return receipt && ref ? { ...receiptOfStored({ docKey, ref }), received: receipt.received, isFromTill } : undefined;
}
