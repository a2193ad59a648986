import { useCallback, useEffect, useRef, useState, type ReactNode } from 'react';
import { formatRs } from '#data/books';
import { isFromThisPage, releaseDraft } from '#data/drafts/drafts';
import { listenBeforeBill, type KeptBill } from '#forms/bill';
import { ConfirmDialog, notify } from '#kit';
import type { DraftAuthor } from '#shared/drafts/drafts';
import { figuresOf, leaveAlone, newSale, takeOpenSale, type CartDraft } from './core';

interface OpenSaleProps {
  /** Who is at the checkout. */
  author: DraftAuthor;
  /** `takeScanned` answers the codes that were scanned before the checkout was there, each once. */
  children: (first: CartDraft, takeScanned: () => string[]) => ReactNode;
}

/**
 * Shows the checkout with the sale that was open there before, or with an empty one. Nobody gets somebody else's sale
 * unasked, because it would be sold under their name.
 */
export function OpenSale({ author, children }: OpenSaleProps) {
  const [found, setFound] = useState<KeptBill<CartDraft>>();
  const [first, setFirst] = useState<CartDraft>();
  const isAnswered = useRef(false);
  const scanned = useRef<string[]>([]);
  const takeScanned = useCallback(() => scanned.current.splice(0), []);

  useEffect(() => {
    let isGone = false;
    const begin = (open: KeptBill<CartDraft> | undefined): void => {
      if (isGone) return open && releaseDraft(open.draft.id);
      setFound(open);
      if (open && open.author.id !== author.id) return;
      if (open && !isFromThisPage(open.draft.id))
        notify({ title: 'Your open sale is back', body: describe(open.draft), intent: 'info' });
      setFirst(open?.draft ?? newSale());
    };
    void takeOpenSale(author.id).then(begin);
    return () => {
      isGone = true;
    };
  }, [author.id]);

  const isOpen = first !== undefined;
  useEffect(() => (isOpen ? undefined : listenBeforeBill((code) => scanned.current.push(code))), [isOpen]);

  if (first) return children(first, takeScanned);
  if (!found) return null;
  const { draft, author: seller } = found;
  const answer = (goesOn: boolean): void => {
    // The dialog also closes after a yes.
    if (isAnswered.current) return;
    isAnswered.current = true;
    if (!goesOn) leaveAlone(author.id, draft.id);
    setFirst(goesOn ? draft : newSale());
  };
  return (
    <ConfirmDialog
      open
      onOpenChange={() => answer(false)}
      icon="none"
      danger={false}
      title={`A sale of ${seller.name} is still open`}
      message={`${describe(draft)}. If you go on with it, it is sold under your name.`}
      confirmLabel="Go on with it"
      cancelLabel={`Leave it for ${seller.name}`}
      onConfirm={() => answer(true)}
    />
  );
}

function describe(draft: CartDraft): string {
  const [item = '', ...more] = draft.rows.map((row) => row.item).filter(Boolean);
  const items = more.length > 0 ? `${item} and ${more.length} more` : item;
  return `${items}, ${formatRs(figuresOf(draft).grandTotal)}`;
}
