import { focusOn } from '../fields/figureBoxes';
import type { KeyboardEventHandler, ReactNode } from 'react';
import { Button, DialogBody, DialogContent, DialogTitle, makeStyles, tokens } from '@fluentui/react-components';
import { DismissRegular } from '@fluentui/react-icons';
import { ActionFrame } from './ActionFrame';
import { ButtonRow } from './ButtonRow';
import { firstField } from './dialogFocus';
import type { DialogState } from './useTarget';

interface PlainDialogProps extends DialogState {
  title: string;
  /** Widest the dialog gets, in pixels. */
  maxWidth?: number;
  /** The buttons at its end. */
  actions: ReactNode;
  onKeyDown?: KeyboardEventHandler<HTMLElement>;
  children?: ReactNode;
}

const useStyles = makeStyles({
  content: {
    display: 'flex',
    flexDirection: 'column',
    gap: tokens.spacingVerticalM,
    paddingBlock: tokens.spacingVerticalS,
  },
});

/** The dialog itself first focuses its close button. */
const startInFirstField = (content: HTMLElement | null): void => queueMicrotask(() => focusOn(firstField(content)));

/** A dialog with buttons of its own, for what is neither a form nor a question. It can always be closed. */
export function PlainDialog({
  open,
  onOpenChange,
  title,
  maxWidth = 460,
  actions,
  onKeyDown,
  children,
}: PlainDialogProps) {
  const styles = useStyles();
  const close = (
    <Button
      appearance="subtle"
      size="small"
      icon={<DismissRegular />}
      aria-label="Close"
      onClick={() => onOpenChange(false)}
    />
  );
  return (
    <ActionFrame open={open} onOpenChange={onOpenChange} maxWidth={maxWidth}>
      {() => (
        <DialogBody>
          <DialogTitle action={close}>{title}</DialogTitle>
          <DialogContent ref={startInFirstField} className={styles.content} onKeyDown={onKeyDown}>
            {children}
          </DialogContent>
          <ButtonRow>{actions}</ButtonRow>
        </DialogBody>
      )}
    </ActionFrame>
  );
}
