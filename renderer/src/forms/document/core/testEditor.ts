import { onTestFinished, vi } from 'vitest';
import { getItemById, getPartyById } from '#data/books';
import { billKindOf, type SavedBill } from '../../bill';
import type { ToastMessage } from '#kit/toasts/notify';
import type { DocKey } from '#shared/records/documents';
import { createEditor, type EditorServices } from './editor';
import type { DocRecord } from './reopening';

// Where the editor hears scanners.
vi.stubGlobal('window', new EventTarget());

/** An open editor on the books of `openTestBooks`. `stop` is its screen going away, at the latest when the test ends. */
export function openEditor(docKey: DocKey, record?: DocRecord, services: Partial<EditorServices> = {}) {
  const toasts: ToastMessage[] = [];
  const printed: SavedBill[] = [];
  const asked: string[] = [];
  const calls = { saved: 0, closed: 0 };
  const editor = createEditor(billKindOf(docKey), record, {
    notify(message) {
      toasts.push(message);
      if (message.title.endsWith(' saved')) calls.saved++;
    },
    can: () => true,
    focusSearch() {},
    printReceipt: (bill) => void printed.push(bill),
    close: () => void calls.closed++,
    ask(question, goOn) {
      asked.push(question.message);
      goOn();
    },
    ...services,
  });
  const keyOf = (itemId: number) => editor.getState().draft.rows.find((row) => row.itemId === itemId)?.key ?? '';
  const stop = editor.start();
  onTestFinished(stop);
  return {
    ...editor,
    stop,
    printed,
    asked,
    calls,
    keyOf,
    /** Puts an item on the bill by its id, and types into its row. */
    enter(itemId: number, fields: Parameters<typeof editor.setRow>[1] = {}): void {
      const item = getItemById(itemId);
      if (!item) throw new Error(`No item ${itemId}`);
      editor.insertItem(item);
      editor.setRow(keyOf(itemId), fields);
    },
    pick(partyId: number): void {
      const party = getPartyById(partyId);
      if (!party) throw new Error(`No party ${partyId}`);
      editor.pickParty(party);
    },
    /** The rows with something in them, as they are read at a glance. */
    rows: () =>
      editor
        .getState()
        .figures.rows.filter(({ row }) => row.item)
        .map(({ row, rowUnitPrice }) => `${row.qty} ${row.unit} ${row.item} ${rowUnitPrice}`),
    total: () => editor.getState().figures.grandTotal,
    /** What keeps the document from being saved, after the name of its field. */
    fault: () => {
      const { fault } = editor.getState();
      return fault && `${fault.field}: ${fault.message}`;
    },
    lastToast: () => [toasts.at(-1)?.title, toasts.at(-1)?.body].filter(Boolean).join(': '),
  };
}

export type TestEditor = ReturnType<typeof openEditor>;
