/*
 * Holds the checkout back until it is known which draft it begins with. A person's own open sale
 * goes straight in, while someone else's is first put to them as a question, and declining it
 * begins an empty one. Codes scanned in the meantime are queued for the checkout to fetch.
 */
import { useCallback, useEffect, useRef, useState, type ReactNode } from 'react';
import { isFromThisPage, releaseDraft } from '#data/drafts/drafts';
import { describeBill, listenBeforeBill, type KeptBill } from '#forms/bill';
import { KeptBillQuestion } from '#forms/bill/views/KeptBillQuestion';
import { notify } from '#kit';
import type { DraftAuthor } from '#shared/drafts/drafts';
import { figuresOf, newSale, takeOpenSale, type CartDraft } from './core';

interface OpenSaleProps {
  /** Who is at the checkout. */
  author: DraftAuthor;
  /** `takeScanned` answers the codes that were scanned before the checkout was there, each once. */
  children: (first: CartDraft, takeScanned: () => string[]) => ReactNode;
}

/** Shows the checkout with the sale that was open there before, or with an empty one. */
export function OpenSale({ author, children }: OpenSaleProps) {
  const [found, setFound] = useState<KeptBill<CartDraft>>();
  const [first, setFirst] = useState<CartDraft>();
  const scanned = useRef<string[]>([]);
  // splice empties the queue as it hands it over, so a second call doesn't add the same codes
  // again.
  const takeScanned = useCallback(() => scanned.current.splice(0), []);

  useEffect(() => {
    let isGone = false;
    const begin = (open: KeptBill<CartDraft> | undefined): void => {
      // The answer can come after the page was left or the author changed. Nobody will show that
      // draft then, so it is released.
      if (isGone) return open && releaseDraft(open.draft.id);
      setFound(open);
      // Leaves `first` unset, which is what brings up the question below.
      if (open && open.author.id !== author.id) return;
      if (open && !isFromThisPage(open.draft.id))
        notify({
          title: 'Your open sale is back',
          body: describeBill(open.draft, totalOf(open.draft)),
          intent: 'info',
        });
      setFirst(open?.draft ?? newSale());
    };
    void takeOpenSale(author.id).then(begin);
    return () => {
      isGone = true;
    };
  }, [author.id]);

  const isOpen = first !== undefined;
  // Listening ends through the effect's cleanup once a draft is chosen.
  useEffect(() => (isOpen ? undefined : listenBeforeBill((code) => scanned.current.push(code))), [isOpen]);

  if (first) return children(first, takeScanned);
  if (!found) return null;
  return (
    <KeptBillQuestion
      kept={found}
      what="A sale"
      total={totalOf(found.draft)}
      personId={author.id}
      onAnswer={(goesOn) => setFirst(goesOn ? found.draft : newSale())}
    />
  );
}

const totalOf = (draft: CartDraft): number => figuresOf(draft).grandTotal;
