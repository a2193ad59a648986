import { chunksOf } from '#basics/parts';
import type { SqlStatement } from '../../db/executor';
import { SALE_STATUS } from '../../erp/codes';
import { num, str } from '../../records/values';
import type { SyncRun } from '../run';
import { readPath, rowsOf, valuesOf, type CloudRow, type Values } from './cloudRows';
import type { DocumentList } from './documentLists';
import { isPaymentDeleted, linkPayments, putPayments } from './documentPayments';
import { notedFiscalNumber } from './fiscalNumbers';
import { pullList, withIds, type ListedRow, type Taking } from './pager';
import { names, needs, remapFk, type Intake } from './references';
import {
  PulledRowConflictError,
  commit,
  deleteRow,
  inStep,
  keyFor,
  localCopyOf,
  putRow,
  storedRows,
  withoutNulls,
  type RowKey,
  type StoredRow,
} from './rowWriter';
import { sharesIn } from './shares';

const TXN_PULL_DETAIL_CHUNK = 50;

/** Stores the changed documents of one list, and answers how many. Stock is pulled with the items. */
export const pullDocsWithItems = (run: SyncRun, list: DocumentList): Promise<number> =>
  pullList(run, { ...list, totalPagesPath: ['total_pages'] }, async (pass) => {
    const ids = new Set<number>();
    for await (const headers of pass.pages()) {
      const wanted = new Set(headers.map(({ id }) => id));
      // Without a cursor all are listed each time. Those that are here aren't fetched again.
      if (!list.cursorFields) {
        await pass.take(headers, async (exec, { id }) => {
          if ((await storedRows(exec, list.table, 'remote_id = ?', id)).length > 0) wanted.delete(id);
          return 'skipped';
        });
      }
      for (const id of wanted) ids.add(id);
    }
    for (const some of chunksOf([...ids], TXN_PULL_DETAIL_CHUNK)) {
      const query = new URLSearchParams({ ids: some.join(',') });
      const documents = withIds(
        rowsOf(readPath(await run.request(`/api/sync/${list.table}-detail?${query}`), ['data'])),
      );
      await pass.take(documents, (exec, listed) => applyPulledDoc({ run, exec, provisional: false }, list, listed));
    }
  });

/** Stores a document whole or not at all. One that is here keeps what the cloud doesn't carry. */
async function applyPulledDoc(intake: Intake, list: DocumentList, { id, row }: ListedRow): Promise<Taking> {
  const { exec } = intake;
  const { table, paid } = list;
  const copy = await localCopyOf(exec, table, id);
  if (copy === 'deleted' || (paid && (await isPaymentDeleted(exec, row)))) return 'skipped';
  if (copy?.unsent) {
    if (table === 'sales') await commit(exec, await linkPayments(exec, copy.key, row));
    return 'skipped';
  }

  const isReturn = paid !== undefined && str(row[paid.status]).toLowerCase() === SALE_STATUS.return;
  const keys = await remapFk(intake, row, list.references);
  const lines = keys && (await linesOf(intake, list, row, isReturn));
  if (!lines) return 'skipped';

  const pulled = { ...withoutNulls(valuesOf(table, row), list.kept), ...keys, ...list.fixed };
  const { stored, reference } = await placeOf(intake, list, copy, id, pulled);
  const header: Values = {
    ...(!stored && list.defaults),
    ...(isReturn ? absolute(pulled) : pulled),
    ...reference,
    ...(table === 'sales' && !stored && (await notedFiscalNumber(exec, pulled))),
    ...(table === 'purchases' && stored && (await paidWithShares(intake, stored, row))),
  };
  const key = keyFor(table, stored, id);
  await commit(exec, [
    ...putRow(table, stored, { ...header, ...inStep(table, stored, header, id) }),
    ...(Array.isArray(row.items) ? await putLines(intake, list, key, lines) : []),
    ...(paid ? await putPayments(intake, { ...paid, itemsFk: list.itemsFk, key, header, isReturn }, row) : []),
  ]);
  return intake.provisional ? 'provisional' : 'taken';
}

/** The cloud keeps these negative for a return. Here the document's kind tells the direction. */
export const SIGNED = new Set([
  ...['total', 'grand_total', 'paid', 'total_discount', 'order_discount', 'product_discount'],
  ...['total_tax', 'order_tax', 'product_tax', 'quantity', 'unit_quantity', 'subtotal'],
]);

const absolute = (values: Values): Values =>
  Object.fromEntries(
    Object.entries(values).map(([column, value]) => [
      column,
      value !== null && SIGNED.has(column) ? Math.abs(num(value)) : value,
    ]),
  );

/** Which row a document is stored in, and under which reference when its own is taken here. */
async function placeOf(
  intake: Intake,
  { table, onClash }: DocumentList,
  stored: StoredRow | undefined,
  id: number,
  { reference_no: wanted }: Values,
): Promise<{ stored: StoredRow | undefined; reference?: Values }> {
  if (!onClash || !wanted || stored?.values.reference_no === wanted) return { stored };
  const [holder] = await storedRows(intake.exec, table, 'reference_no = ?', wanted);
  if (!holder) return { stored };
  const holderId = holder.values.remote_id;
  if (!stored && holderId === null && !holder.unsent) return { stored: holder };
  if (!stored && holderId !== null && onClash === 'refuse') {
    throw new PulledRowConflictError(table, 'reference_no', wanted, id, holder);
  }
  // The cloud gives one of the two a new number once the own one is sent. Until that is pulled, this one gets a suffix.
  if (holderId === null) intake.provisional = true;
  return { stored, reference: { reference_no: `${wanted}-R${id}` } };
}

/** The cloud doesn't count the payments to the supplier into what is paid of a bill. */
async function paidWithShares({ exec }: Intake, bill: StoredRow, row: CloudRow): Promise<Values> {
  const shares = await sharesIn(exec, bill.key);
  if (shares === 0) return {};
  return { paid: rowsOf(row.payments).reduce((sum, payment) => sum + Math.abs(num(payment.amount)), shares) };
}

/** A line whose item was deleted names none. */
const ITEM = { product_id: needs('products', 0) };
const ITEM_AND_UNIT = { ...ITEM, product_unit_id: names('units') };

/** A document's lines with local keys, or null while one of their items isn't here. */
async function linesOf(intake: Intake, list: DocumentList, row: CloudRow, isReturn: boolean): Promise<Values[] | null> {
  const lines: Values[] = [];
  for (const line of rowsOf(row.items)) {
    const pulled = valuesOf(list.itemsTable, line);
    const keys = await remapFk(intake, line, 'product_unit_id' in pulled ? ITEM_AND_UNIT : ITEM);
    if (!keys) return null;
    lines.push({ ...(isReturn ? absolute(pulled) : pulled), ...keys, ...list.fixedInLines });
  }
  return lines;
}

/** Writes each pulled line over the first stored one of its item, so that columns stay which the cloud lacks. */
async function putLines(
  { exec }: Intake,
  { itemsTable, itemsFk, lineDefaults, keptInLines }: DocumentList,
  key: RowKey,
  lines: readonly Values[],
): Promise<SqlStatement[]> {
  const left = typeof key === 'number' ? await storedRows(exec, itemsTable, `${itemsFk} = ?`, key) : [];
  const puts = lines.flatMap((line) => {
    const isSameItem = ({ values }: StoredRow) => line.product_id === 0 || values.product_id === line.product_id;
    const place = left.findIndex(isSameItem);
    const [stored] = place < 0 ? [] : left.splice(place, 1);
    const values = stored
      ? { ...withoutOldCount(stored, line), ...withoutNulls(line, keptInLines) }
      : { ...lineDefaults, ...line };
    return putRow(itemsTable, stored, { ...values, [itemsFk]: key });
  });
  return [...left.map((line) => deleteRow(itemsTable, line.key)), ...puts];
}

/** A line keeps what it sold and moves only with the item, quantity and unit that it had, or is counted anew. */
function withoutOldCount({ values }: StoredRow, line: Values): Values {
  const isOther = ['product_id', 'quantity', 'product_unit_id'].some(
    (column) => num(line[column] ?? values[column]) !== num(values[column]),
  );
  return isOther && values.base_quantity ? { base_quantity: null, sold_quantity: null, sold_unit: null } : {};
}
