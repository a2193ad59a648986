import { createContext, useContext, useEffect, useRef, useState, type ReactNode } from 'react';
import { Button, MessageBar, MessageBarBody, Spinner, makeStyles, tokens } from '@fluentui/react-components';
import { DialogFrame } from './DialogFrame';
import { useAction, type Action } from './runAction';

interface ActionFrameProps {
  open: boolean;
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

/**
 * A modal dialog around one action. It can't be closed while the action runs, and starts afresh each time it opens.
 */
export function ActionFrame({ open, onOpenChange, maxWidth, children }: ActionFrameProps) {
  const styles = useStyles();
  const busy = useRef(false);
  const opening = useOpenings(open);
  return (
    <DialogFrame
      open={open}
      onClose={() => !busy.current && onOpenChange(false)}
      className={styles.surface}
      style={{ maxWidth: `min(${maxWidth}px, calc(100cqi - 32px))` }}
    >
      <Running key={opening} open={open} busy={busy}>
        {children}
      </Running>
    </DialogFrame>
  );
}

interface RunningProps extends Pick<ActionFrameProps, 'open' | 'children'> {
  busy: { current: boolean };
}

const runNothing: Action['run'] = async () => false;

function Running({ open, busy, children }: RunningProps) {
  const action = useAction();
  useEffect(() => {
    busy.current = action.busy;
    return () => {
      busy.current = false;
    };
  }, [busy, action.busy]);
  // A dialog that is done still takes clicks while it fades out. The second half of a double click must not run the
  // action again.
  const offered = open && !action.busy ? action : { ...action, run: runNothing };
  return <DialogAction value={offered}>{children(offered)}</DialogAction>;
}

const DialogAction = createContext<Action>({ busy: false, failure: undefined, run: runNothing });

/**
 * The action of the dialog around a field. What a field runs through it ends before the dialog can be saved or closed,
 * and the dialog says why it failed.
 */
export const useDialogAction = (): Action => useContext(DialogAction);

/** Counts how often `open` turned on: a dialog that opens again while it still fades out is a new one. */
function useOpenings(open: boolean): number {
  const [{ count, wasOpen }, set] = useState({ count: 0, wasOpen: false });
  if (open !== wasOpen) set({ count: open ? count + 1 : count, wasOpen: open });
  return count;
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
  return (
    <>
      <Button appearance="secondary" disabledFocusable={busy && !onStop} onClick={busy ? onStop : onCancel}>
        {busy && onStop ? 'Stop' : cancelLabel}
      </Button>
      {primary && (
        <Button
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
    <MessageBar ref={bar} layout="multiline" intent="error" className={styles.failure}>
      <MessageBarBody>{reason}</MessageBarBody>
    </MessageBar>
  );
}
