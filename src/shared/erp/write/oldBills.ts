// Bills from older books, which the shop's figures of today have in them already.
import type { ErpExecutor, SqlStatement } from '../../db/executor';
import type { LedgerDraft } from '../../records/documents';
import { partyLedgerDelta } from '../../rules/balances';
import { settlementOf } from './settlement';
import { buildAdjustStock } from './adjustments';
import { baseQtysOf } from './stock';

/** Gives back what such a bill moves, in the same write, so that nothing can come between the two. */
export const keepFigures = async (
  exec: ErpExecutor,
  draft: LedgerDraft,
  createdBy: number,
): Promise<SqlStatement[]> => [
  ...(draft.keepsStock ? await giveStockBack(exec, draft, createdBy) : []),
  ...(draft.keepsBalance ? lowerOpeningBalance(draft) : []),
];

async function giveStockBack(
  exec: ErpExecutor,
  { docKey, items }: LedgerDraft,
  createdBy: number,
): Promise<SqlStatement[]> {
  const goods = await exec.query<{ id: number }>(
    `SELECT id FROM products
      WHERE id IN (SELECT value FROM json_each(?)) AND lower(coalesce(type, '')) <> 'service'`,
    [JSON.stringify(items.map(({ itemId }) => itemId))],
  );
  const changes = new Map(goods.map(({ id }) => [id, 0]));
  const baseQtys = await baseQtysOf(exec, items);
  const sign = docKey === 'sale-invoices' || docKey === 'purchase-return' ? 1 : -1;
  items.forEach(({ itemId }, place) => {
    const change = changes.get(itemId);
    if (change !== undefined) changes.set(itemId, change + sign * (baseQtys[place] ?? 0));
  });
  return buildAdjustStock(changes, createdBy);
}

/** What a party owes today has the bill in it, so what it owed before all bills is less by that. */
function lowerOpeningBalance(draft: LedgerDraft): SqlStatement[] {
  const onCredit = draft.total - settlementOf(draft).paid;
  const owed = partyLedgerDelta({ ...draft, partyId: draft.partyId ?? 0, onCredit });
  if (owed === 0) return [];
  return [
    {
      sql: 'UPDATE companies SET opening_balance = round(coalesce(opening_balance, 0) - ?, 4), last_updated = ? WHERE id = ?',
      params: [owed, new Date().toISOString(), draft.partyId],
    },
  ];
}
