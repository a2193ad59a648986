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
import type { LaterChanges, LaterChangesQuestion } from '#shared/backup/backups';

const useStyles = makeStyles({
  content: { display: 'flex', flexDirection: 'column', gap: tokens.spacingVerticalM },
  choice: { justifyContent: 'flex-start', maxWidth: 'none', textAlign: 'left' },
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

interface LaterChangesDialogProps extends DialogState {
  question: LaterChangesQuestion | undefined;
  onAnswer: (answer: LaterChanges) => Promise<unknown>;
}

/** Asks what becomes of the changes that were made after the backup. */
export function LaterChangesDialog({ question, onAnswer, ...frame }: LaterChangesDialogProps) {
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
            The shop's account may hold changes that are newer than this backup. What should become of them?
            {choicesFor(question?.hasOtherTills ?? false).map(({ answer, label, effect }) => {
              const isSuggested = answer === question?.suggested;
              return (
                <CompoundButton
                  key={answer}
                  ref={isSuggested ? suggested : undefined}
                  appearance={isSuggested ? 'primary' : 'secondary'}
                  className={styles.choice}
                  secondaryContent={`${effect} ${question?.losses[answer] ?? ''}`}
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
