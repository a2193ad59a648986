import { setImmediate as answersSent } from 'node:timers/promises';
import { SerialQueue } from '#basics/serialQueue';
import type { Caller } from '#bridge/server';
import type { Drafts } from '#shared/drafts/drafts';
import type { ErpWriteOp } from '#shared/erp/writeOp';
import type { PermissionGrid } from '#shared/permissions/permissions';
import type { DocKey } from '#shared/records/documents';

/**
 * What pages have open when somebody signs out in another window, or when their role loses rights. They can still store
 * it, and nothing besides.
 */
export interface LeftOpen {
  /** To be called before each sign-out. The page on which it happens shows the sign-in at once, so nothing is open there. */
  noteSignOut(leaving?: Caller): void;
  /** To be called before a role changes, with what it allowed. */
  noteNewRole(former: PermissionGrid): void;
  /** What the roles allowed under which the open bills were begun. Nothing after a sign-out. */
  formerRights(): PermissionGrid[];
  /** To be called with each write that a page may make. */
  noteWrite(page: Caller, op: ErpWriteOp): void;
  /** Whether the page had anything open at the sign-out. */
  isOn(page: Caller): boolean;
  /** Whether this is the bill that was open, and not stored yet. */
  mayStore(page: Caller, op: ErpWriteOp, writeId: string | undefined): Promise<boolean>;
}

interface Bills {
  count: number;
  /** The ids under which the page has tried to store them. The books may have refused some. */
  tried: Set<string>;
}

export function openLeftOpen(
  drafts: Pick<Drafts<Caller>, 'shown'>,
  isStored: (writeId: string) => Promise<boolean>,
): LeftOpen {
  let billsOf = new Map<Caller, Map<DocKey, Bills>>();
  /** The number of the sale that each page stored last. What the tax authority answers to it may come later. */
  const lastSales = new WeakMap<Caller, string>();
  /** By the id of each bill that was open when the role changed. The role may change again before it is stored. */
  let begunUnder = new Map<string, PermissionGrid>();
  const queue = new SerialQueue();

  const takes = async ({ count, tried }: Bills, writeId: string): Promise<boolean> => {
    // By then a write that was let through before is in the books' queue, and they answer after it.
    await answersSent();
    const answers = await Promise.all([...tried].map(async (id) => ((await isStored(id)) ? [id] : [])));
    const stored = answers.flat();
    if (stored.length >= count && !stored.includes(writeId)) return false;
    tried.add(writeId);
    return true;
  };

  const note = (leaving?: Caller): void => {
    billsOf = new Map();
    for (const { page, draft } of drafts.shown()) {
      if (page === leaving) continue;
      const docKey = draft.place === 'checkout' ? 'sale-invoices' : draft.place;
      const bills = billsOf.get(page) ?? new Map<DocKey, Bills>();
      bills.set(docKey, { count: (bills.get(docKey)?.count ?? 0) + 1, tried: new Set() });
      billsOf.set(page, bills);
    }
  };

  return {
    noteSignOut(leaving) {
      begunUnder = new Map();
      note(leaving);
    },
    noteNewRole(rights) {
      begunUnder = new Map(drafts.shown().map(({ draft: { id } }) => [id, begunUnder.get(id) ?? rights]));
      note();
    },
    formerRights: () => [...begunUnder.values()],
    noteWrite(page, op) {
      if (op.kind === 'postLedgerTxn') lastSales.set(page, op.draft.ref);
    },
    isOn: (page) => billsOf.has(page),
    async mayStore(page, op, writeId) {
      if (op.kind === 'setSaleTaxAuthorityStatus') return lastSales.get(page) === op.saleRef;
      const isNew = (op.kind === 'postLedgerTxn' || op.kind === 'postNonLedgerDoc') && !op.source && !op.converts;
      const bills = isNew ? billsOf.get(page)?.get(op.draft.docKey) : undefined;
      return bills !== undefined && typeof writeId === 'string' && queue.run(() => takes(bills, writeId));
    },
  };
}
