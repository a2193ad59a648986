import { useState } from 'react';

/** The fields of a form that starts afresh each time its dialog opens. */
export function useFreshForm<Fields>(open: boolean, start: () => Fields): [Fields, (change: Partial<Fields>) => void] {
  const [{ wasOpen, fields }, set] = useState(() => ({ wasOpen: open, fields: start() }));
  let shown = fields;
  if (open !== wasOpen) {
    shown = open ? start() : fields;
    set({ wasOpen: open, fields: shown });
  }
  return [shown, (change) => set((current) => ({ ...current, fields: { ...current.fields, ...change } }))];
}

/**
 * Stores the record that a quick form made, and resolves to whether that worked. The form closes if it did, and
 * otherwise stays open with the reason and all that was typed.
 */
export type SaveRecord<Record> = (record: Record) => Promise<boolean>;
