import { addsUp, isChargedAsSaid } from '../../rules/bill';
import type { ErpWriteOp } from '../writeOp';
import { saleOfOffer } from './sales';
import { isAccountedFor } from './settlement';

/**
 * Whether a new document is one that can be entered: its total is that of its lines, discounts and taxes are what their
 * percentages give, its money is somewhere, and it moves stock and balances. Anything may come in with an import.
 */
export function isSound(op: ErpWriteOp<'postLedgerTxn' | 'postNonLedgerDoc'>): boolean {
  const { draft, converts } = op;
  const isOffer = op.kind === 'postNonLedgerDoc';
  return (
    !('keepsStock' in draft || 'keepsBalance' in draft) &&
    addsUp(draft) &&
    // Offers are stored without the percentages of their rows.
    (!!converts || isChargedAsSaid(draft)) &&
    isAccountedFor(isOffer ? saleOfOffer(op.draft) : op.draft, isOffer || !!converts)
  );
}
