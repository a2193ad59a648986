import { useRef, type RefObject } from 'react';
import { finishDialog, focusOn, writeAnew } from '#kit';
import { useKeyboardShortcut } from '#services/shortcuts/useShortcuts';
import { isOnCredit } from '#shared/rules/paymentMethods';
import { SAME_PRESS_MS } from '../billStore';
import { focusRowDiscount, focusedRow } from './CartTable';
import { focusWhenFree } from './focusWhenFree';
import { useBillEntry } from './useBill';
import { useBoxKeys } from './useBoxKeys';

interface BillActions {
  search: RefObject<HTMLInputElement | null>;
  save: () => void;
}

/** The keys of a bill, at the till and in the office. Answers the boxes to which they lead, to be placed by the screen. */
export function useBillKeys({ search, save }: BillActions) {
  const entry = useBillEntry();
  const page = useRef<HTMLDivElement>(null);
  const party = useRef<HTMLInputElement>(null);
  const discount = useRef<HTMLInputElement>(null);
  const received = useRef<HTMLInputElement>(null);
  const saveButton = useRef<HTMLButtonElement>(null);
  const boxKeys = useBoxKeys(search);

  const savePressedAt = useRef(-Infinity);
  const pressSave = (): void => {
    savePressedAt.current = performance.now();
    save();
  };
  /** Save pressed twice answers no question that nobody has read yet. */
  const finishWhatIsInFront = (): void => {
    if (performance.now() - savePressedAt.current > SAME_PRESS_MS) finishDialog();
  };
  const isCredit = (): boolean => isOnCredit(entry.getState().draft.paymentMethod);

  const onBill = { over: page };
  useKeyboardShortcut('sale.new', pressSave, { over: page, inDialog: finishWhatIsInFront });
  useKeyboardShortcut(
    'sale.payment',
    () => {
      // A bill on credit has no box for what is paid at once.
      if (isCredit() && !entry.kind.isCreditOnlyDoc) return entry.open('payment');
      entry.goToMoney(() => {
        focusOn(received.current);
        // A question may still be on its way out.
        focusWhenFree(received);
      });
    },
    onBill,
  );
  useKeyboardShortcut('sale.focusSearch', () => writeAnew(search.current), onBill);
  useKeyboardShortcut(
    'sale.applyDiscount',
    () => (discount.current ? focusOn(discount.current) : focusRowDiscount(entry.getState().draft)),
    onBill,
  );
  useKeyboardShortcut('sale.focusParty', () => writeAnew(party.current), onBill);
  useKeyboardShortcut(
    'sale.deleteLastRow',
    () => {
      const focused = focusedRow();
      entry.removeMarkedRow(focused);
      // The cursor goes with its row.
      if (focused !== undefined) entry.focusSearch();
    },
    onBill,
  );

  return {
    page,
    party,
    discount,
    received,
    saveButton,
    boxKeys,
    save: pressSave,
    /** Enter in the last box. On credit that is no money, and what it changed must be seen first. */
    finish: (): void => (isCredit() ? focusOn(saveButton.current) : save()),
  };
}
