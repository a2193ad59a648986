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
 * What becomes of a record that a quick form hands over. The form waits for it: it closes when the record is stored,
 * and stays open with the reason and all that was typed when it isn't.
 */
export type SaveRecord<Record> = (record: Record) => Promise<boolean>;
