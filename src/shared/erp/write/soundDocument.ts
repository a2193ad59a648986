import { addsUp, isChargedAsSaid } from '../../rules/bill';
import type { ErpWriteOp } from '../writeOp';
import { saleOfOffer } from './sales';
import { isAccountedFor } from './settlement';

/** Whether a new document adds up, moves stock and balances, and has its money somewhere. Imports need not. */
export function isSound(op: ErpWriteOp<'postLedgerTxn' | 'postNonLedgerDoc'>): boolean {
  const { draft, converts } = op;
  const isOffer = op.kind === 'postNonLedgerDoc';
  return (
    !('keepsStock' in draft || 'keepsBalance' in draft) &&
    addsUp(draft, !!converts) &&
    // Offers are stored without the percentages of their rows.
    (!!converts || isChargedAsSaid(draft)) &&
    isAccountedFor(isOffer ? saleOfOffer(op.draft) : op.draft, isOffer || !!converts)
  );
}
