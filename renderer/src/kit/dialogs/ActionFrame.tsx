import { createContext, useContext, useEffect, useRef, type ReactNode } from 'react';
import { Button, Spinner, makeStyles, tokens } from '@fluentui/react-components';
import { NoticeBar } from '../toasts/NoticeBar';
import { DialogFrame } from './DialogFrame';
import { FINISHES } from './dialogFocus';
import { useAction, type Action } from './runAction';

interface ActionFrameProps {
  onOpenChange: (open: boolean) => void;
  maxWidth: number;
  children: (action: Action) => ReactNode;
}

const useStyles = makeStyles({
  surface: { boxSizing: 'border-box', overflowX: 'hidden' },
  failure: { textAlign: 'left' },
  danger: {
    backgroundColor: tokens.colorStatusDangerBackground3,
    color: tokens.colorNeutralForegroundOnBrand,
    ':hover': {
      backgroundColor: tokens.colorStatusDangerBackground3Hover,
      color: tokens.colorNeutralForegroundOnBrand,
    },
    ':hover:active': {
      backgroundColor: tokens.colorStatusDangerBackground3Pressed,
      color: tokens.colorNeutralForegroundOnBrand,
    },
  },
});

const runNothing: Action['run'] = async () => false;
const DialogAction = createContext<Action>({ busy: false, failure: undefined, run: runNothing });

/** The action of the dialog around a field, which stays open until that ends, and says why it failed. */
export const useDialogAction = (): Action => useContext(DialogAction);

/** A modal dialog around one action. It can't be closed while the action runs, and starts afresh each time it opens. */
export const ActionFrame = ({ open, ...frame }: ActionFrameProps & { open: boolean }) =>
  open && <OpenFrame {...frame} />;

function OpenFrame({ onOpenChange, maxWidth, children }: ActionFrameProps) {
  const styles = useStyles();
  const action = useAction();
  // A key that is pressed between the end of the action and the next drawing must not run it again.
  const offered = action.busy ? { ...action, run: runNothing } : action;
  return (
    <DialogFrame
      open
      onClose={() => !action.busy && onOpenChange(false)}
      className={styles.surface}
      style={{ maxWidth: `min(${maxWidth}px, calc(100cqi - 32px))` }}
    >
      <DialogAction value={offered}>{children(offered)}</DialogAction>
    </DialogFrame>
  );
}

export interface ActionButtonsProps {
  busy: boolean;
  cancelLabel: string;
  onCancel: () => void;
  /** Ends the running action early. Without it, that runs to its end. */
  onStop?: () => void;
  /** Without one there is only the cancel button. */
  primary?: { label: string; danger: boolean; run: () => void };
}

/** The two buttons at the end of a dialog. The primary one turns while its action runs. */
export function ActionButtons({ busy, cancelLabel, onCancel, onStop, primary }: ActionButtonsProps) {
  const styles = useStyles();
  const isHarmless = primary?.danger === false;
  return (
    <>
      <Button
        {...(!isHarmless && FINISHES)}
        appearance="secondary"
        disabledFocusable={busy && !onStop}
        onClick={busy ? onStop : onCancel}
      >
        {busy && onStop ? 'Stop' : cancelLabel}
      </Button>
      {primary && (
        <Button
          {...(isHarmless && FINISHES)}
          appearance="primary"
          className={primary.danger ? styles.danger : undefined}
          disabledFocusable={busy}
          icon={busy ? <Spinner size="extra-tiny" aria-label="Working" /> : undefined}
          onClick={primary.run}
        >
          {primary.label}
        </Button>
      )}
    </>
  );
}

/** The red look of a button that destroys something. */
export const useDangerStyle = (): string => useStyles().danger;

/** Says why the last try failed, and scrolls there in a form that is longer than its dialog. */
export function Failure({ reason }: { reason: string | undefined }) {
  const styles = useStyles();
  const bar = useRef<HTMLDivElement>(null);
  useEffect(() => {
    bar.current?.scrollIntoView({ block: 'nearest' });
  }, [reason]);
  if (!reason) return null;
  return (
    <NoticeBar ref={bar} intent="error" className={styles.failure}>
      {reason}
    </NoticeBar>
  );
}
