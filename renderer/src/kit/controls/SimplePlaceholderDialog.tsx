import { Button, DialogActions, DialogBody, DialogContent, DialogTitle } from '@fluentui/react-components';
import { DismissRegular } from '@fluentui/react-icons';
import { ActionFrame } from '../dialogs/ActionFrame';

interface SimplePlaceholderDialogProps {
  open: boolean;
  onOpenChange: (open: boolean) => void;
  title: string;
  description: string;
}

/** Says something that needs no answer. */
export function SimplePlaceholderDialog({ open, onOpenChange, title, description }: SimplePlaceholderDialogProps) {
  const close = (): void => onOpenChange(false);
  return (
    <ActionFrame open={open} onOpenChange={onOpenChange} maxWidth={440}>
      {() => (
        <DialogBody>
          <DialogTitle
            action={
              <Button appearance="subtle" size="small" icon={<DismissRegular />} aria-label="Close" onClick={close} />
            }
          >
            {title}
          </DialogTitle>
          <DialogContent>{description}</DialogContent>
          <DialogActions>
            <Button appearance="primary" onClick={close}>
              Got it
            </Button>
          </DialogActions>
        </DialogBody>
      )}
    </ActionFrame>
  );
}
