/*
 * Words the question for deleting a record from its kind and name, and passes the open state and
 * onConfirm through to ConfirmDialog.
 */
import { ConfirmDialog, type ConfirmDialogProps, type DialogState } from '#kit';

interface ConfirmDeleteDialogProps extends DialogState, Pick<ConfirmDialogProps, 'onConfirm'> {
  name: string | undefined;
  kind: string;
}

export function ConfirmDeleteDialog({ name, kind, ...dialog }: ConfirmDeleteDialogProps) {
  // With an undefined name React leaves the bold part empty.
  const message = (
    <span>
      Are you sure you want to delete the {kind} <b>{name}</b>? This cannot be undone.
    </span>
  );
  return <ConfirmDialog {...dialog} icon="trash" title={`Delete ${kind}?`} message={message} />;
}
