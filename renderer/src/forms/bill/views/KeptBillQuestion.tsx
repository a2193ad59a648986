import { useRef } from 'react';
import { releaseDraft } from '#data/drafts/drafts';
import { ConfirmDialog } from '#kit';
import type { BillDraft } from '../draft';
import { describeBill, type KeptBill } from '../keptBills';

interface KeptBillQuestionProps {
  kept: KeptBill<BillDraft>;
  /** Others of the same author. Whoever leaves one leaves them all: there may be a hundred. */
  beside?: readonly KeptBill<BillDraft>[];
  /** Such as "A sale". */
  what: string;
  total: number;
  /** Who is asked. */
  personId: string;
  onAnswer: (goesOn: boolean) => void;
}

/** Nobody gets somebody else's bill unasked, because it would be saved under their name. */
export function KeptBillQuestion({ kept, beside = [], what, total, personId, onAnswer }: KeptBillQuestionProps) {
  const { draft, author } = kept;
  // What somebody else has typed could be meant for whoever reads it here, as a word of TAVO's. So could a party's name.
  const named = { rows: draft.rows.filter(({ itemId }) => itemId !== null), party: '' };
  const isAnswered = useRef(false);
  const answer = (goesOn: boolean): void => {
    // The dialog also closes after a yes.
    if (isAnswered.current) return;
    isAnswered.current = true;
    if (!goesOn) for (const { draft } of [kept, ...beside]) releaseDraft(draft.id, personId);
    onAnswer(goesOn);
  };
  return (
    <ConfirmDialog
      open
      onOpenChange={() => answer(false)}
      icon="none"
      danger={false}
      title={`${what} of ${author.name} is still open`}
      message={`${describeBill({ ...draft, ...named }, total)}. If you go on with it, it is saved under your name.`}
      confirmLabel="Go on with it"
      cancelLabel={`Leave it for ${author.name}`}
      onConfirm={() => answer(true)}
    />
  );
}
