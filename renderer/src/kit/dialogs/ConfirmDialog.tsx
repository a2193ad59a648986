/*
 * Puts a question with a cancel and a confirm button into an `ActionFrame`, which hands its
 * content `busy`, `failure` and `run`. A press on the confirm button goes through `confirm` to
 * `run`, and the dialog asks to be closed only if that resolves to a true value. A failure shows
 * below the message, and while the action is busy the confirm button reads `busyLabel`. The dialog
 * keeps no open state: the caller owns it through `open` and `onOpenChange`.
 */
import type { ReactNode } from 'react';
import { DialogBody, DialogContent, DialogTitle, makeStyles, tokens } from '@fluentui/react-components';
import { DeleteRegular, WarningRegular } from '@fluentui/react-icons';
import { ActionButtons, ActionFrame, Failure, type ActionButtonsProps } from './ActionFrame';
import { ButtonRow } from './ButtonRow';
import type { Action, ActionOutcome } from './runAction';
import type { DialogState } from './useTarget';

export interface ConfirmDialogProps extends Pick<ActionButtonsProps, 'onStop'>, DialogState {
  /**
   * `trash` also changes the default text of the confirm button to "Delete"; `none` leaves the
   * round badge out.
   */
  icon?: 'warning' | 'trash' | 'none';
  title: ReactNode;
  message?: ReactNode;
  /**
   * Also stands in for `busyLabel` when that is absent, so the button then keeps its text while
   * the action runs.
   */
  confirmLabel?: string;
  /** The text of the confirm button while its action runs. */
  busyLabel?: string;
  cancelLabel?: string;
  /** On by default: the confirm button is red. */
  danger?: boolean;
  /** Awaited. The dialog closes when it went well and stays open with the reason when it throws. */
  onConfirm?: () => ActionOutcome | Promise<ActionOutcome>;
}

const useStyles = makeStyles({
  body: { display: 'flex', flexDirection: 'column', alignItems: 'center', textAlign: 'center' },
  badge: {
    display: 'grid',
    placeItems: 'center',
    width: '52px',
    height: '52px',
    marginBottom: tokens.spacingVerticalS,
    borderRadius: tokens.borderRadiusCircular,
    backgroundColor: tokens.colorStatusDangerBackground2,
    color: tokens.colorStatusDangerForeground2,
    fontSize: tokens.fontSizeBase600,
  },
  title: { overflowWrap: 'anywhere' },
  message: {
    display: 'flex',
    flexDirection: 'column',
    gap: tokens.spacingVerticalM,
    color: tokens.colorNeutralForeground3,
    overflowWrap: 'anywhere',
  },
  actions: { alignSelf: 'stretch', justifyContent: 'center', marginTop: tokens.spacingVerticalS },
});

/** Asks yes or no before something that can't be taken back, and carries it out. */
export function ConfirmDialog({
  open,
  onOpenChange,
  icon = 'warning',
  title,
  message,
  confirmLabel = icon === 'trash' ? 'Delete' : 'Confirm',
  busyLabel = confirmLabel,
  cancelLabel = 'Cancel',
  danger = true,
  onConfirm,
  onStop,
}: ConfirmDialogProps) {
  const styles = useStyles();
  const close = (): void => onOpenChange(false);
  const confirm = async (run: Action['run']): Promise<void> => {
    // `onConfirm` is called inside the function given to `run`, not before it, so that what it
    // throws happens within `run`. Without an `onConfirm` the action yields undefined.
    const isDone = await run(() => onConfirm?.());
    // After a false answer the dialog stays, since closing it would take the reason in `Failure`
    // away.
    if (isDone) close();
  };
  return (
    <ActionFrame open={open} onOpenChange={onOpenChange} maxWidth={400}>
      {({ busy, failure, run }) => (
        <DialogBody className={styles.body}>
          {icon !== 'none' && (
            <div className={styles.badge}>{icon === 'trash' ? <DeleteRegular /> : <WarningRegular />}</div>
          )}
          <DialogTitle action={null} className={styles.title}>
            {title}
          </DialogTitle>
          <DialogContent className={styles.message}>
            {message}
            <Failure reason={failure} />
          </DialogContent>
          <ButtonRow className={styles.actions}>
            <ActionButtons
              busy={busy}
              cancelLabel={cancelLabel}
              onCancel={close}
              onStop={onStop}
              primary={{ label: busy ? busyLabel : confirmLabel, danger, run: () => void confirm(run) }}
            />
          </ButtonRow>
        </DialogBody>
      )}
    </ActionFrame>
  );
}
