/*
 * Asks how a restore should treat changes made after the backup, or whether a backup of another
 * shop may replace the present one. `RestoreDialog` opens it when the first `restoreBackup` call
 * comes back with a question, and sends the chosen answer with a second call. The question drives
 * all that is shown: `otherShop` picks the wording and the choices, `suggested` the highlighted
 * button, and `losses` adds a text for each answer. `ActionFrame` supplies `busy`, `failure` and
 * the `run` through which an answer is sent.
 */
import { focusOn } from '#kit';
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
import { KEPT_COPY, booksAfter } from './texts';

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

const CHOICES: { answer: LaterChanges; label: string }[] = [
  { answer: 'undo', label: 'Go back to the backup' },
  { answer: 'keep', label: 'Keep the later changes' },
];

/**
 * Another shop's backup has no later changes that could be kept, so there is a single choice. It
 * reuses the answer 'undo', which lets `effectOf` and `onAnswer` work unchanged.
 */
const REPLACE: typeof CHOICES = [{ answer: 'undo', label: 'Replace the shop that is here' }];

/** What an answer does besides. If the later changes are kept, the other tills stay as they are. */
function besides(answer: LaterChanges, { otherShop, hasOtherTills }: LaterChangesQuestion): string {
  // Compared with undefined and not tested for truth: a shop without a name has an empty
  // `otherShop` and is still another shop.
  if (otherShop !== undefined)
    return `All items, parties and sales of the present shop go${hasOtherTills ? ', here, in its account and on your other tills' : ''}.`;
  return answer === 'undo' && hasOtherTills
    ? 'Your other tills go back too. What one of them has sold without having synced it stays.'
    : '';
}

interface LaterChangesDialogProps extends DialogState {
  /** The date of the backup or the name of its file. */
  backup: string | undefined;
  /**
   * Undefined as long as nothing has been asked. The dialog can render even so: it takes the usual
   * choices and leaves out their effects.
   */
  question: LaterChangesQuestion | undefined;
  onAnswer: (answer: LaterChanges) => Promise<unknown>;
}

/** Asks what becomes of the changes that were made after the backup. */
export function LaterChangesDialog({ backup, question, onAnswer, ...frame }: LaterChangesDialogProps) {
  const styles = useStyles();
  // Enter never replaces a shop by another one, nor drops what could still be kept.
  const focused = useRef<HTMLButtonElement>(null);
  // Kept as a constant so that TypeScript also knows `question` to be defined wherever this is
  // true.
  const isOtherShop = question?.otherShop !== undefined;
  // A suggestion is ignored for another shop. No choice is then highlighted, and Cancel receives
  // the focus.
  const suggested = isOtherShop ? undefined : question?.suggested;
  // The microtask lets the dialog's own focusing go first; focusing directly would be overridden.
  // It depends on `open` alone, so a render while the dialog is open doesn't move the focus away
  // from the user.
  useEffect(() => {
    // The dialog itself first focuses its first button.
    if (frame.open) queueMicrotask(() => focusOn(focused.current));
  }, [frame.open]);
  // The ref goes to one button at a time. With 'keep' suggested, the second choice holds it and
  // Cancel gets none; without a suggestion, Cancel holds it.
  return (
    <ActionFrame {...frame} maxWidth={520}>
      {({ busy, failure, run }) => (
        <DialogBody>
          <DialogTitle>{isOtherShop ? 'A backup of another shop' : 'Changes made after this backup'}</DialogTitle>
          <DialogContent className={styles.content}>
            <Caption>{backup}</Caption>
            {isOtherShop
              ? `This backup is of ${question.otherShop || 'a shop without a name'}, not of the shop that is here.`
              : 'The shop has changed since this backup. What should your books be afterwards?'}{' '}
            {KEPT_COPY}
            {(isOtherShop ? REPLACE : CHOICES).map(({ answer, label }) => {
              const isSuggested = answer === suggested;
              return (
                <CompoundButton
                  key={answer}
                  ref={isSuggested ? focused : undefined}
                  appearance={isSuggested ? 'primary' : 'secondary'}
                  className={styles.choice}
                  secondaryContent={{
                    className: styles.effect,
                    children: question && effectOf(answer, question),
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

/**
 * Joins up to three sentences: the state of the books, the effect on other tills or the present
 * shop, and the losses. Empty parts are filtered out first, so no stray spaces remain.
 */
const effectOf = (answer: LaterChanges, question: LaterChangesQuestion): string =>
  [booksAfter(answer, question), besides(answer, question), question.losses[answer]].filter(Boolean).join(' ');
