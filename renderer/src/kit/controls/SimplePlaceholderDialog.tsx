/*
 * Shows a text in a `PlainDialog` with a single button, which asks the caller to close it through
 * `onOpenChange(false)`.
 */
import { Button } from '@fluentui/react-components';
import { PlainDialog } from '../dialogs/PlainDialog';
import type { DialogState } from '../dialogs/useTarget';

interface SimplePlaceholderDialogProps extends DialogState {
  title: string;
  description: string;
}

/** Says something that needs no answer. */
export function SimplePlaceholderDialog({ description, ...frame }: SimplePlaceholderDialogProps) {
  const gotIt = (
    <Button appearance="primary" onClick={() => frame.onOpenChange(false)}>
      Got it
    </Button>
  );
  // `frame` carries the title and the open state, which stays with the caller.
  return (
    <PlainDialog {...frame} actions={gotIt}>
      {description}
    </PlainDialog>
  );
}
