// The program's own windows end with the host, so they can neither repeat a write nor tell how it went. The browser
// keeps a note of each write of money until it is answered, and the next start tells what became of those that are left.
import { isOwnWindow } from '#device/connection';
import { inStorage } from '#device/inStorage';
import type { ErpWriteOp } from '#shared/erp/writeOp';
import { DOC_KINDS } from '#shared/rules/documentKinds';
import { formatRs } from './money';

const NOTE_PREFIX = 'tavo.openWrite.';
const KEPT = 'kept';

interface NotedWrite {
  writeId: string;
  /** Whether its draft is kept. If it isn't in the books, it is open again, and nobody has to enter it anew. */
  isKept: boolean;
}

interface InterruptedWrite extends NotedWrite {
  /** Whose it is. The next person may not see what the shop buys and spends. */
  writer: string;
  /** As the user would call it. */
  what: string;
}

/** Keeps a note of a write for as long as it is being sent. */
export async function noting<Answer>(
  { writeId, isKept }: NotedWrite,
  op: ErpWriteOp,
  writer: number | undefined,
  send: () => Promise<Answer>,
): Promise<Answer> {
  const what = describe(op);
  // Any other tab stays, and tells by itself. Its notes would tell those beside it what the shop buys and spends.
  if (what === undefined || !isOwnWindow()) return send();
  inStorage((storage) =>
    storage.setItem(NOTE_PREFIX + writeId, [nameOfPage(), what, isKept ? KEPT : '', writer].join('\n')),
  );
  try {
    return await send();
  } finally {
    forgetWrite(writeId);
  }
}

/** The writes whose page ended before it had their answer. */
export async function interruptedWrites(): Promise<InterruptedWrite[]> {
  const notes = inStorage(readNotes) ?? [];
  if (notes.length === 0) return [];
  const { held = [] } = await navigator.locks.query();
  return notes.filter(({ page }) => !held.some(({ name }) => name === page));
}

export const forgetWrite = (writeId: string): void => inStorage((storage) => storage.removeItem(NOTE_PREFIX + writeId));

function describe(op: ErpWriteOp): string | undefined {
  if (op.kind === 'postLedgerTxn') {
    const { docKey, ref, total } = op.draft;
    const what = `${DOC_KINDS[docKey].txnTitle} ${ref}`.trim() + ` of ${formatRs(total)}`;
    return op.source ? `The change to ${what}` : what;
  }
  if (op.kind === 'createExpense') return `An expense of ${formatRs(op.form.total)}`;
  return 'amount' in op ? `An entry of ${formatRs(op.amount)}` : undefined;
}

let ownName: string | undefined;

/** A page holds a lock of this name until it ends, by which others know that it still waits for its answers. */
function nameOfPage(): string {
  if (!ownName) void navigator.locks.request((ownName = crypto.randomUUID()), () => new Promise(() => undefined));
  return ownName;
}

const readNotes = (storage: Storage) =>
  Object.keys(storage).flatMap((key) => {
    const [page, what, kept, writer = ''] = key.startsWith(NOTE_PREFIX) ? (storage.getItem(key) ?? '').split('\n') : [];
    return what ? [{ writeId: key.slice(NOTE_PREFIX.length), page, what, writer, isKept: kept === KEPT }] : [];
  });
