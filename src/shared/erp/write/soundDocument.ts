import { addsUp, isTaxAsRated } from '../../rules/bill';
import type { ErpWriteOp } from '../writeOp';
import { saleOfOffer } from './sales';
import { isAccountedFor } from './settlement';

/**
 * Whether a new document is one that can be entered: its total is that of its lines, its tax that of its rate, its money is
 * somewhere, and it moves stock and balances. Anything may come in with an import.
 */
export function isSound(op: ErpWriteOp<'postLedgerTxn' | 'postNonLedgerDoc'>): boolean {
  const { draft, converts } = op;
  const isOffer = op.kind === 'postNonLedgerDoc';
  return (
    !('keepsStock' in draft || 'keepsBalance' in draft) &&
    addsUp(draft) &&
    // Offers are stored without the taxes of their rows.
    (!!converts || isTaxAsRated(draft)) &&
    isAccountedFor(isOffer ? saleOfOffer(op.draft) : op.draft, isOffer || !!converts)
  );
}
