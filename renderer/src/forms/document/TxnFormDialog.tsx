import { getDocKeyForTxnType, sourceKey } from '#data/books';
import { onFirstUse } from '#kit';
import type { DocKind } from '#shared/rules/documentKinds';
import type { DocRecord } from './core';

const EditorLayer = onFirstUse(async () => (await import('./EditorLayer')).EditorLayer);

interface TxnFormDialogProps {
  open: boolean;
  /** Called with false when the editor closes itself. */
  onOpenChange: (open: boolean) => void;
  /** The kind of document: an entry of `DOC_CONFIG`. Without it nothing shows. */
  config: Pick<DocKind, 'txnTitle'> | null | undefined;
  /** The stored document to edit; absent for a new one. */
  record?: DocRecord | null;
  /** Called after each document that is stored. */
  onSaved?: () => void;
}

/**
 * Enters and edits documents of any kind, over the whole window. It checks the user's rights itself, and its code is
 * loaded when it first opens. Each time that it opens, or gets another record, it starts with new drafts.
 */
export function TxnFormDialog({ open, onOpenChange, config, record, onSaved }: TxnFormDialogProps) {
  const docKey = config && getDocKeyForTxnType(config.txnTitle);
  if (!open || !docKey) return null;
  return (
    <EditorLayer
      key={`${docKey} ${record ? sourceKey(record.__src) : 'new'}`}
      docKey={docKey}
      record={record}
      onSaved={onSaved}
      onClose={() => onOpenChange(false)}
    />
  );
}
