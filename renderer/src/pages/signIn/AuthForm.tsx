import { useEffect, useRef, useState, type ReactNode } from 'react';
import { Button, Spinner, makeStyles, tokens } from '@fluentui/react-components';
import { forgetCopied } from '#device/connection';
import { NoticeBar, focusOn, reasonOf } from '#kit';

const useStyles = makeStyles({
  form: {
    display: 'flex',
    flexDirection: 'column',
    gap: tokens.spacingHorizontalL,
    '& label': {
      fontSize: tokens.fontSizeBase300,
      lineHeight: tokens.lineHeightBase300,
      fontWeight: tokens.fontWeightRegular,
    },
    // Otherwise a box is never narrower than twenty letters.
    '& input': { width: '100%' },
  },
  submit: { width: '100%', marginTop: tokens.spacingVerticalXS },
});

/** Whoever is called away leaves the screen to others. */
const LEFT_AFTER_MS = 60_000;

/**
 * A form that starts in its first empty box. Enter leads to the next one, and submits when none is left: whoever goes on
 * typing would show the password in the box for the name. The browser checks required boxes before `onSubmit` runs.
 * `onLeft` empties the boxes once nobody has typed on for a while.
 */
export function AuthForm({
  onSubmit,
  onLeft,
  children,
}: {
  onSubmit: () => unknown;
  onLeft: () => void;
  children: ReactNode;
}) {
  const form = useRef<HTMLFormElement>(null);
  const firstEmpty = () => [...(form.current?.querySelectorAll('input') ?? [])].find(({ value }) => value === '');
  const [round, setRound] = useState(0);
  useEffect(() => focusOn(firstEmpty()), [round]);
  const leaving = useRef<ReturnType<typeof setTimeout>>(undefined);
  useEffect(
    () => () => {
      clearTimeout(leaving.current);
      // Linux keeps a password that somebody has marked here, also for whoever signs in.
      forgetCopied();
    },
    [],
  );
  const leave = (): void => {
    onLeft();
    forgetCopied();
    // In new boxes, Ctrl+Z has nothing to bring back.
    setRound((last) => last + 1);
  };
  return (
    <form
      key={round}
      ref={form}
      className={useStyles().form}
      onInput={() => {
        clearTimeout(leaving.current);
        leaving.current = setTimeout(leave, LEFT_AFTER_MS);
      }}
      onKeyDown={(event) => {
        const empty = firstEmpty();
        if (event.key !== 'Enter' || !(event.target instanceof HTMLInputElement) || !empty || empty === event.target)
          return;
        event.preventDefault();
        focusOn(empty);
      }}
      onSubmit={(event) => {
        event.preventDefault();
        onSubmit();
      }}
    >
      {children}
    </form>
  );
}

interface SubmitButtonProps {
  label: string;
  busy: boolean;
  /** The button's text while the form is being sent. */
  busyLabel?: string;
  disabled?: boolean;
}

/** A disabled button would lose the keyboard focus, so while busy it only ignores presses. */
export function SubmitButton({ label, busy, busyLabel, disabled }: SubmitButtonProps) {
  const spinner = <Spinner size="extra-tiny" aria-label={busyLabel ? undefined : label} />;
  return (
    <Button
      type="submit"
      appearance="primary"
      size="large"
      className={useStyles().submit}
      disabled={disabled}
      disabledFocusable={busy}
      icon={busy ? spinner : undefined}
      iconPosition="after"
    >
      {busy ? busyLabel : label}
    </Button>
  );
}

/** A message over a form. It comes into view, for the button that brought it may be far below. */
export function Message({
  intent,
  children,
}: {
  intent: 'error' | 'warning' | 'info' | 'success';
  children: ReactNode;
}) {
  const bar = useRef<HTMLDivElement>(null);
  useEffect(() => void bar.current?.scrollIntoView({ block: 'nearest' }), []);
  return (
    <NoticeBar ref={bar} intent={intent} role={intent === 'error' ? 'alert' : 'status'}>
      {children}
    </NoticeBar>
  );
}

/** Runs what a form asks for, once at a time, and keeps the sentence to show when that fails. */
export function useSubmission() {
  const [busy, setBusy] = useState(false);
  const [error, setError] = useState('');
  const submit = async (work: () => Promise<unknown>, otherwise: string): Promise<void> => {
    if (busy) return;
    setBusy(true);
    setError('');
    try {
      await work();
    } catch (thrown) {
      setError(reasonOf(thrown, otherwise));
    }
    setBusy(false);
  };
  return { busy, error, setError, submit };
}
