import { focusOn } from '../fields/figureBoxes';
import { NoticeBar } from '../toasts/NoticeBar';
import { useEffect, useRef, type ReactElement, type ReactNode } from 'react';
import {
  Button,
  DialogBody,
  DialogContent,
  DialogTitle,
  makeStyles,
  mergeClasses,
  tokens,
  typographyStyles,
} from '@fluentui/react-components';
import { CheckmarkCircleFilled, DismissRegular, WarningFilled } from '@fluentui/react-icons';
import { useResponsiveLayout, windowUpTo } from '../window/layout';
import { ActionButtons, ActionFrame, Failure } from './ActionFrame';
import { ButtonRow } from './ButtonRow';
import { focusFault } from '../fields/faults';
import { refusesFigure } from '../fields/figureBoxes';
import { useFormClosing } from './discarding';
import { UNTOUCHED, firstField } from './dialogFocus';
import { useEnterToAdvance } from './enterToAdvance';
import type { Action, ActionOutcome } from './runAction';
import type { DialogState } from './useTarget';

export type DialogAccent = 'blue' | 'green' | 'red' | 'amber';

export interface FormDialogProps extends DialogState {
  title: string;
  subtitle?: ReactNode;
  icon?: ReactElement;
  /** Tint of the icon's square; the brand colour ("blue") when absent. */
  accent?: DialogAccent;
  /** A message above the form. */
  note?: ReactNode;
  noteIntent?: 'info' | 'warning' | 'error' | 'success';
  primaryLabel?: string;
  cancelLabel?: string;
  /** The primary button is red. */
  danger?: boolean;
  /** Locks the fields and takes the primary button away, for a user who may look but not change. */
  readOnly?: boolean;
  /** Widest the dialog gets, in pixels. */
  maxWidth?: number;
  /** A pane that replaces the form after a success. Without one the dialog closes at once. */
  success?: { title: string; message?: string; isPartial?: boolean };
  /** More buttons, at the start of the button row. */
  extraActions?: ReactNode;
  /**
   * What the user can lose by closing the form, as plain data. Closing asks first if it has changed since the dialog
   * opened. It is `null` where nothing is lost, as in a dialog that only chooses a printer.
   */
  entered: unknown;
  /** Awaited. See `ActionOutcome` for how to keep the dialog open. */
  onSubmit: () => ActionOutcome | Promise<ActionOutcome>;
  children?: ReactNode;
}

const useStyles = makeStyles({
  heading: { display: 'flex', alignItems: 'center', gap: tokens.spacingHorizontalM, minWidth: 0 },
  headingText: { minWidth: 0, overflowWrap: 'anywhere' },
  subtitle: {
    color: tokens.colorNeutralForeground3,
    ...typographyStyles.caption1,
  },
  icon: {
    display: 'grid',
    placeItems: 'center',
    flexShrink: 0,
    width: '42px',
    height: '42px',
    borderRadius: tokens.borderRadiusXLarge,
    fontSize: tokens.fontSizeBase500,
  },
  blue: { backgroundColor: tokens.colorBrandBackground2, color: tokens.colorBrandForeground2 },
  green: { backgroundColor: tokens.colorStatusSuccessBackground2, color: tokens.colorStatusSuccessForeground2 },
  red: { backgroundColor: tokens.colorStatusDangerBackground2, color: tokens.colorStatusDangerForeground2 },
  amber: { backgroundColor: tokens.colorPaletteGoldBackground2, color: tokens.colorPaletteGoldForeground2 },
  content: {
    display: 'flex',
    flexDirection: 'column',
    gap: tokens.spacingVerticalM,
    overflowX: 'hidden',
    paddingBlock: `${tokens.spacingVerticalS} calc(${tokens.spacingVerticalL} - ${tokens.strokeWidthThick})`,
    // A form that is too tall scrolls; it doesn't squeeze its messages.
    '& > .fui-MessageBar': { flexShrink: 0 },
  },
  locked: { display: 'contents' },
  actions: { gridColumn: '1 / -1', justifySelf: 'stretch', justifyContent: 'flex-end' },
  halves: { display: 'grid', gridTemplateColumns: '1fr 1fr', gap: tokens.spacingHorizontalS },
  narrowHalves: {
    [windowUpTo(600)]: { display: 'grid', gridTemplateColumns: '1fr 1fr', gap: tokens.spacingHorizontalS },
  },
  success: {
    alignItems: 'center',
    textAlign: 'center',
    gap: tokens.spacingVerticalS,
    paddingBlock: tokens.spacingVerticalL,
  },
  successMark: { fontSize: tokens.fontSizeHero900, color: tokens.colorStatusSuccessForeground3 },
  partialMark: { color: tokens.colorStatusWarningForeground3 },
  successTitle: typographyStyles.subtitle1,
  muted: { color: tokens.colorNeutralForeground3 },
});

/**
 * The frame of every form dialog: heading, fields and two buttons. It runs `onSubmit`, shows that it works, closes on
 * success and stays open with the reason on failure. Enter goes from field to field and submits in the last one.
 */
export function FormDialog({ open, onOpenChange, maxWidth = 520, entered, ...form }: FormDialogProps) {
  const { cancel, hasChanges, isSaved, markSaved, question } = useFormClosing({ open, onOpenChange }, entered);
  return (
    <>
      <ActionFrame open={open} onOpenChange={cancel} maxWidth={maxWidth}>
        {(action) => (
          <FormPane
            {...form}
            action={action}
            untouched={!hasChanges()}
            succeeded={isSaved}
            onDone={form.success ? markSaved : () => onOpenChange(false)}
            onClose={cancel}
          />
        )}
      </ActionFrame>
      {question}
    </>
  );
}

type FormPaneProps = Omit<FormDialogProps, 'open' | 'onOpenChange' | 'maxWidth' | 'entered'> & {
  action: Action;
  untouched: boolean;
  succeeded: boolean;
  /** The form was submitted. */
  onDone: () => void;
  onClose: () => void;
};

function FormPane({
  title,
  subtitle,
  icon,
  accent = 'blue',
  note,
  noteIntent = 'info',
  primaryLabel = 'Confirm',
  cancelLabel = 'Cancel',
  danger = false,
  readOnly = false,
  success,
  extraActions,
  onSubmit,
  children,
  action: { busy, failure, run },
  untouched,
  succeeded,
  onDone,
  onClose,
}: FormPaneProps) {
  const styles = useStyles();
  const { layout } = useResponsiveLayout();
  const content = useRef<HTMLDivElement>(null);
  const doneButton = useRef<HTMLButtonElement>(null);

  useEffect(() => {
    // The dialog itself first focuses its close button; a form starts in its first field.
    queueMicrotask(() => focusOn(firstField(content.current)));
  }, []);
  useEffect(() => {
    if (succeeded) focusOn(doneButton.current);
  }, [succeeded]);

  const submit = async (): Promise<void> => {
    if (readOnly || refusesFigure(content.current)) return;
    if (await run(onSubmit)) onDone();
    else requestAnimationFrame(() => focusFault(content.current));
  };
  const advance = useEnterToAdvance(() => void submit());

  const closeButton = (
    <Button
      appearance="subtle"
      size="small"
      icon={<DismissRegular />}
      aria-label="Close"
      disabledFocusable={busy}
      onClick={onClose}
    />
  );

  if (success && succeeded) {
    return (
      <DialogBody>
        <DialogTitle action={closeButton}>{success.title}</DialogTitle>
        <DialogContent className={mergeClasses(styles.content, styles.success)}>
          {success.isPartial ? (
            <WarningFilled aria-label="Warning" className={mergeClasses(styles.successMark, styles.partialMark)} />
          ) : (
            <CheckmarkCircleFilled className={styles.successMark} />
          )}
          <span className={styles.successTitle}>{success.title}</span>
          {success.message && <span className={styles.muted}>{success.message}</span>}
        </DialogContent>
        <ButtonRow className={styles.actions}>
          <Button ref={doneButton} appearance="primary" onClick={onClose}>
            Done
          </Button>
        </ButtonRow>
      </DialogBody>
    );
  }

  return (
    <DialogBody {...(untouched && UNTOUCHED)}>
      <DialogTitle action={closeButton}>
        <div className={styles.heading}>
          {icon && <span className={mergeClasses(styles.icon, styles[accent])}>{icon}</span>}
          <div className={styles.headingText}>
            {title}
            {subtitle && <div className={styles.subtitle}>{subtitle}</div>}
          </div>
        </div>
      </DialogTitle>
      <DialogContent ref={content} className={styles.content} onKeyDown={advance}>
        {note && <NoticeBar intent={noteIntent}>{note}</NoticeBar>}
        {readOnly ? (
          <fieldset disabled className={styles.locked}>
            {children}
          </fieldset>
        ) : (
          children
        )}
        <Failure reason={failure} />
      </DialogContent>
      <ButtonRow
        className={mergeClasses(
          styles.actions,
          !extraActions && !readOnly && (layout === 'phone' ? styles.halves : styles.narrowHalves),
        )}
      >
        {extraActions}
        <ActionButtons
          busy={busy}
          cancelLabel={readOnly ? 'Close' : cancelLabel}
          onCancel={onClose}
          primary={readOnly ? undefined : { label: primaryLabel, danger, run: () => void submit() }}
        />
      </ButtonRow>
    </DialogBody>
  );
}
