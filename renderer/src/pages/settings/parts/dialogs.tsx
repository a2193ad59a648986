import { useState } from 'react';
import { ConfirmDialog, type ConfirmDialogProps } from '#kit';

export interface DialogFrame {
  open: boolean;
  onOpenChange: (open: boolean) => void;
}

/**
 * The state of a dialog: whether it is open, and which record it is about. The record stays until the closing dialog
 * has faded out.
 */
export function useDialog<Subject = never>() {
  const [{ open, subject }, set] = useState<{ open: boolean; subject?: Subject }>({ open: false });
  const frame: DialogFrame = { open, onOpenChange: (next) => set((state) => ({ ...state, open: next })) };
  return { frame, subject, show: (about?: Subject): void => set({ open: true, subject: about }) };
}

interface ConfirmDeleteDialogProps extends DialogFrame, Pick<ConfirmDialogProps, 'onConfirm'> {
  name: string | undefined;
  kind: string;
}

export function ConfirmDeleteDialog({ name, kind, ...dialog }: ConfirmDeleteDialogProps) {
  const message = (
    <span>
      Are you sure you want to delete the {kind} <b>{name}</b>? This cannot be undone.
    </span>
  );
  return <ConfirmDialog {...dialog} icon="trash" title={`Delete ${kind}?`} message={message} confirmLabel="Delete" />;
}
