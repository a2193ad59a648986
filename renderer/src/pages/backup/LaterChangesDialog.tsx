import { useEffect, useRef } from 'react';
import {
  Button,
  CompoundButton,
  DialogActions,
  DialogBody,
  DialogContent,
  DialogTitle,
  Spinner,
  makeStyles,
  tokens,
} from '@fluentui/react-components';
import type { DialogState } from '#kit';
import { ActionFrame, Failure } from '#kit/dialogs/ActionFrame';
import { Caption } from '#kit/page/cards';
import type { LaterChanges, LaterChangesQuestion } from '#shared/backup/backups';

const useStyles = makeStyles({
  content: { display: 'flex', flexDirection: 'column', gap: tokens.spacingVerticalM },
  choice: { justifyContent: 'flex-start', maxWidth: 'none', textAlign: 'left' },
  effect: { marginTop: tokens.spacingVerticalXS, lineHeight: tokens.lineHeightBase200 },
});

const choicesFor = (hasOtherTills: boolean): { answer: LaterChanges; label: string; effect: string }[] => [
  {
    answer: 'undo',
    label: 'Go back to the backup',
    effect: hasOtherTills
      ? 'Later sales, prices and other later changes are removed, here and on your other tills. What another till has sold without having synced it stays.'
      : 'Later sales, prices and other later changes are removed.',
  },
  {
    answer: 'keep',
    label: 'Keep the later changes',
    effect: hasOtherTills
      ? 'Later sales, prices and other later changes come back with the next sync. Your other tills stay as they are.'
      : 'Later sales, prices and other later changes come back after the restart.',
  },
];

export const SAVED_FIRST = 'TAVO first saves the shop as it is now.';

interface LaterChangesDialogProps extends DialogState {
  /** The date of the backup or the name of its file. */
  backup: string | undefined;
  question: LaterChangesQuestion | undefined;
  onAnswer: (answer: LaterChanges) => Promise<unknown>;
}

/** Asks what becomes of the changes that were made after the backup. */
export function LaterChangesDialog({ backup, question, onAnswer, ...frame }: LaterChangesDialogProps) {
  const styles = useStyles();
  const suggested = useRef<HTMLButtonElement>(null);
  useEffect(() => {
    // The dialog itself first focuses its first button.
    if (frame.open) queueMicrotask(() => suggested.current?.focus());
  }, [frame.open]);
  return (
    <ActionFrame {...frame} maxWidth={520}>
      {({ busy, failure, run }) => (
        <DialogBody>
          <DialogTitle>Changes made after this backup</DialogTitle>
          <DialogContent className={styles.content}>
            <Caption>{backup}</Caption>
            The shop's account may hold changes that are newer than this backup. What should become of them?{' '}
            {SAVED_FIRST}
            {choicesFor(question?.hasOtherTills ?? false).map(({ answer, label, effect }) => {
              const isSuggested = answer === question?.suggested;
              return (
                <CompoundButton
                  key={answer}
                  ref={isSuggested ? suggested : undefined}
                  appearance={isSuggested ? 'primary' : 'secondary'}
                  className={styles.choice}
                  secondaryContent={{
                    className: styles.effect,
                    children: `${effect} ${question?.losses[answer] ?? ''}`,
                  }}
                  disabledFocusable={busy}
                  onClick={() => void run(() => onAnswer(answer))}
                >
                  {label}
                </CompoundButton>
              );
            })}
            {busy && <Spinner size="tiny" label="Restoring…" />}
            <Failure reason={failure} />
          </DialogContent>
          <DialogActions>
            <Button disabledFocusable={busy} onClick={() => frame.onOpenChange(false)}>
              Cancel
            </Button>
          </DialogActions>
        </DialogBody>
      )}
    </ActionFrame>
  );
}
