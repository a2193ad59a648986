// Bills from older books, which the shop's figures of today have in them already.
import { addTo } from '#basics/sum';
import type { ErpExecutor, SqlStatement } from '../../db/executor';
import type { LedgerDraft, LedgerSource, LedgerTxnRow } from '../../records/documents';
import { partyLedgerDelta } from '../../rules/balances';
import { DOC_KINDS } from '../../rules/documentKinds';
import { OF_OLD_BILL } from '../codes';
import { readStored } from '../read/storedDocument';
import { buildAdjustStock } from './adjustments';
import { settlementOf } from './settlement';
import { baseQtysOf } from './stock';

/** What today's figures had of a bill before it was entered: its goods, and what its party owes for it. */
interface Counted {
  stock?: boolean;
  balance?: number;
}

type Bill = Pick<LedgerTxnRow, 'docKey' | 'items'> & { partyId: number | null };

/** Gives back in the same write what such a bill moves. Its row says what that was, for an edit or a deletion. */
export async function keepFigures(
  exec: ErpExecutor,
  { before: source, after }: { before?: LedgerSource; after?: LedgerDraft },
  createdBy: number,
): Promise<SqlStatement[]> {
  const before = source && (await storedBill(exec, source));
  const counted = source ? before?.counted : after && countedIn(after);
  if (!counted) return [];
  const [stock, balances] = [new Map<number, number>(), new Map<number, number>()];
  const giveBack = ({ docKey, items, partyId }: Bill, baseQtys: readonly number[], sign: 1 | -1) => {
    const out = docKey === 'sale-invoices' || docKey === 'purchase-return' ? sign : -sign;
    if (counted.stock) items.forEach(({ itemId }, place) => addTo(stock, itemId, out * (baseQtys[place] ?? 0)));
    if (counted.balance && partyId) addTo(balances, partyId, -sign * counted.balance);
  };
  if (before) giveBack(before.bill, await storedQtysOf(exec, before.bill), -1);
  if (after) giveBack(after, await baseQtysOf(exec, after.items, source), 1);
  return [
    ...(counted.stock ? buildAdjustStock(await goodsAmong(exec, stock), createdBy, { note: OF_OLD_BILL }) : []),
    ...[...balances].filter(([, change]) => change !== 0).map(changeOpeningBalance),
    ...(after
      ? [
          {
            sql: `UPDATE ${DOC_KINDS[after.docKey].table} SET reason = ? WHERE reference_no = ?`,
            params: [JSON.stringify({ inOldBooks: counted }), after.ref],
          },
        ]
      : []),
  ];
}

function countedIn(draft: LedgerDraft): Counted | undefined {
  const { keepsStock, keepsBalance, partyId } = draft;
  if (!keepsStock && !keepsBalance) return undefined;
  const { paid } = settlementOf(draft);
  return {
    ...(keepsStock && { stock: true }),
    ...(keepsBalance && { balance: partyLedgerDelta({ ...draft, partyId: partyId ?? 0, paid }) }),
  };
}

async function storedBill(
  exec: ErpExecutor,
  { table, pk }: LedgerSource,
): Promise<{ bill: LedgerTxnRow; counted: Counted } | undefined> {
  if (table !== 'sales' && table !== 'purchases') return undefined;
  const [marked] = await exec.query<{ counted: string }>(
    `SELECT reason -> '$.inOldBooks' AS counted FROM ${table} WHERE id = ? AND json_valid(reason) AND reason -> '$.inOldBooks' IS NOT NULL`,
    [pk],
  );
  if (!marked) return undefined;
  const { posted } = await readStored(exec, { table, pk });
  return posted && { bill: posted, counted: JSON.parse(marked.counted) as Counted };
}

/** What the lines of a stored bill moved. */
async function storedQtysOf(exec: ErpExecutor, { items }: LedgerTxnRow): Promise<number[]> {
  const now = await baseQtysOf(exec, items);
  return items.map(({ baseQty }, place) => baseQty ?? now[place] ?? 0);
}

async function goodsAmong(exec: ErpExecutor, changes: ReadonlyMap<number, number>): Promise<Map<number, number>> {
  const goods = await exec.query<{ id: number }>(
    `SELECT id FROM products
      WHERE id IN (SELECT value FROM json_each(?)) AND lower(coalesce(type, '')) <> 'service'`,
    [JSON.stringify([...changes.keys()])],
  );
  return new Map(goods.map(({ id }) => [id, changes.get(id) ?? 0]));
}

/** What a party owes today has the bill in it, so what it owed before all bills is less by that. */
const changeOpeningBalance = ([partyId, change]: [number, number]): SqlStatement => ({
  sql: 'UPDATE companies SET opening_balance = round(coalesce(opening_balance, 0) + ?, 4), last_updated = ? WHERE id = ?',
  params: [change, new Date().toISOString(), partyId],
});
