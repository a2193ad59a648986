import { join } from 'node:path';
import { z } from 'zod';
import type { Caller } from '#bridge/server';
import { JsonFile } from '#platform/files';
import { isImport } from '#shared/erp/writeNeeds';
import type { ErpWriteOp } from '#shared/erp/writeOp';
import { rupees } from '#shared/rules/amounts';
import { DOC_KINDS } from '#shared/rules/documentKinds';

const NOTES = z.array(z.object({ writeId: z.string(), writer: z.number().optional(), what: z.string() }));

export type InterruptedWrites = ReturnType<typeof openInterruptedWrites>;

/**
 * The program's own windows end with the host, so they can neither repeat a write nor tell how it went. The host notes each write
 * of money until it is answered, and tells its writer later what became of those that are left.
 */
export function openInterruptedWrites(dataFolder: string, isStored: (writeId: string) => Promise<boolean>) {
  const file = new JsonFile(join(dataFolder, 'open-writes.json'), (stored) => NOTES.safeParse(stored).data ?? []);
  const underWay = new Set<string>();
  const forget = (ids: readonly string[]) =>
    file.change((notes) => notes.filter(({ writeId }) => !ids.includes(writeId)));

  return {
    async whileStoring<Answer>(
      page: Caller,
      { op, writer, writeId }: { op: ErpWriteOp; writer: number | undefined; writeId: string },
      store: () => Promise<Answer>,
    ): Promise<Answer> {
      const what = describe(op);
      // Any other tab stays, and repeats its writes.
      if (what === undefined || page.windowId === undefined) return store();
      underWay.add(writeId);
      // No write fails for its note.
      await file.change((notes) => [...notes, { writeId, writer, what }]).catch(() => undefined);
      try {
        return await store();
      } finally {
        void forget([writeId]).then(
          () => underWay.delete(writeId),
          () => undefined,
        );
      }
    },

    /** What became of this person's writes that the end of the host has left unanswered. Each is told once. */
    async take(person: number | undefined) {
      const due = (await file.read()).filter(({ writer, writeId }) => writer === person && !underWay.has(writeId));
      const told = await Promise.all(
        due.map(async ({ what, writeId }) => ({ what, isStored: await isStored(writeId) })),
      );
      if (due.length > 0) await forget(due.map(({ writeId }) => writeId));
      return told;
    },
  };
}

/** As the user would call it. An import is done again whole, and leaves out what is there. */
function describe(op: ErpWriteOp): string | undefined {
  if (op.kind === 'postLedgerTxn') {
    if (isImport(op)) return undefined;
    const { docKey, ref, total } = op.draft;
    const what = `${DOC_KINDS[docKey].txnTitle} ${ref}`.trim() + ` of ${rupees(total, false)}`;
    return op.source ? `The change to ${what}` : what;
  }
  if (op.kind === 'createExpense') return `An expense of ${rupees(op.form.total, false)}`;
  return 'amount' in op ? `An entry of ${rupees(op.amount, false)}` : undefined;
}
