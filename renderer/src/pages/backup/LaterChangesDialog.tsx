import { focusOn } from '#kit';
import { useEffect, useRef } from 'react';
import {
  Button,
  CompoundButton,
  DialogActions,
  DialogBody,
  DialogContent,
  DialogTitle,
  MessageBar,
  MessageBarBody,
  Spinner,
  makeStyles,
  tokens,
} from '@fluentui/react-components';
import type { DialogState } from '#kit';
import { ActionFrame, Failure } from '#kit/dialogs/ActionFrame';
import { Caption } from '#kit/page/cards';
import type { LaterChanges, LaterChangesQuestion } from '#shared/backup/backups';
import { KEPT_COPY } from './texts';

const useStyles = makeStyles({
  content: {
    display: 'flex',
    flexDirection: 'column',
    gap: tokens.spacingVerticalM,
    paddingBottom: `calc(${tokens.spacingVerticalL} - ${tokens.strokeWidthThick})`,
  },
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
      ? 'Later sales, prices and other later changes are kept. Your other tills stay as they are.'
      : 'Later sales, prices and other later changes are kept.',
  },
];

const replaceBy = (hasOtherTills: boolean): ReturnType<typeof choicesFor> => [
  {
    answer: 'undo',
    label: 'Replace the shop that is here',
    effect: hasOtherTills
      ? 'All its items, parties and sales go, here, in its account and on your other tills.'
      : 'All its items, parties and sales go.',
  },
];

interface LaterChangesDialogProps extends DialogState {
  /** The date of the backup or the name of its file. */
  backup: string | undefined;
  question: LaterChangesQuestion | undefined;
  onAnswer: (answer: LaterChanges) => Promise<unknown>;
}

/** Asks what becomes of the changes that were made after the backup. */
export function LaterChangesDialog({ backup, question, onAnswer, ...frame }: LaterChangesDialogProps) {
  const styles = useStyles();
  // Enter never replaces a shop by another one, nor drops what could still be kept.
  const focused = useRef<HTMLButtonElement>(null);
  const isOtherShop = question?.otherShop !== undefined;
  const refusal = question?.whyNotKept;
  const choices = (isOtherShop ? replaceBy : choicesFor)(question?.hasOtherTills ?? false).filter(
    ({ answer }) => !refusal || answer !== 'keep',
  );
  const suggested = isOtherShop || (refusal && question.suggested === 'keep') ? undefined : question?.suggested;
  useEffect(() => {
    // The dialog itself first focuses its first button.
    if (frame.open) queueMicrotask(() => focusOn(focused.current));
  }, [frame.open]);
  return (
    <ActionFrame {...frame} maxWidth={520}>
      {({ busy, failure, run }) => (
        <DialogBody>
          <DialogTitle>{isOtherShop ? 'A backup of another shop' : 'Changes made after this backup'}</DialogTitle>
          <DialogContent className={styles.content}>
            <Caption>{backup}</Caption>
            {isOtherShop
              ? `This backup is of ${question.otherShop || 'a shop without a name'}, not of the shop that is here.`
              : "The shop's account may hold changes that are newer than this backup. What should become of them?"}{' '}
            {KEPT_COPY}
            {refusal && (
              <MessageBar layout="multiline" intent="warning">
                <MessageBarBody>{refusal}</MessageBarBody>
              </MessageBar>
            )}
            {choices.map(({ answer, label, effect }) => {
              const isSuggested = answer === suggested;
              return (
                <CompoundButton
                  key={answer}
                  ref={isSuggested ? focused : undefined}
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
            <Button
              ref={suggested ? undefined : focused}
              disabledFocusable={busy}
              onClick={() => frame.onOpenChange(false)}
            >
              Cancel
            </Button>
          </DialogActions>
        </DialogBody>
      )}
    </ActionFrame>
  );
}
