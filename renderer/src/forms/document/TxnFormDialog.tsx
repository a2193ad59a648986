import { sourceKey } from '#data/books';
import { onFirstUse } from '#kit';
import type { DocKey } from '#shared/records/documents';
import type { DocRecord } from './core';

const EditorLayer = onFirstUse(async () => (await import('./EditorLayer')).EditorLayer);

interface TxnFormDialogProps {
  open: boolean;
  /** Called with false when the editor closes itself. */
  onOpenChange: (open: boolean) => void;
  docKey: DocKey;
  /** The stored document to edit; absent for a new one. */
  record?: DocRecord | null;
}

/**
 * Enters and edits documents of any kind, over the whole window. It checks the user's rights itself, and its code is
 * loaded when it first opens. Each time that it opens, or gets another record, it starts with new drafts.
 */
export function TxnFormDialog({ open, onOpenChange, docKey, record }: TxnFormDialogProps) {
  if (!open) return null;
  return (
    <EditorLayer
      key={`${docKey} ${record ? sourceKey(record.__src) : 'new'}`}
      docKey={docKey}
      record={record}
      onClose={() => onOpenChange(false)}
    />
  );
}
