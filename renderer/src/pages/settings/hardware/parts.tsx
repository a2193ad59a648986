/*
 * Supplies the small building blocks of the hardware page's printer lists, so that their rows,
 * badges, spinner and buttons look alike. The caller puts badges and buttons into a row, and the
 * row decides where they stand. Only the test button tracks something itself, namely whether its
 * action is still running; the others draw what they are given.
 */
import type { ReactNode } from 'react';
import { Badge, Button, Spinner, makeStyles, tokens, type BadgeProps } from '@fluentui/react-components';
import { ArrowClockwiseRegular } from '@fluentui/react-icons';
import { LINE, notifyWhenFailed, passesFocusOn, useAction } from '#kit';

/**
 * The auto margin pushes the actions to the end of the row, and minWidth 0 lets a long name shrink
 * and break instead of widening it.
 */
const useStyles = makeStyles({
  row: {
    display: 'flex',
    alignItems: 'center',
    flexWrap: 'wrap',
    gap: tokens.spacingHorizontalS,
    padding: `${tokens.spacingVerticalS} ${tokens.spacingHorizontalM}`,
    border: LINE,
    borderRadius: tokens.borderRadiusXLarge,
  },
  name: { minWidth: 0, fontWeight: tokens.fontWeightSemibold, overflowWrap: 'anywhere' },
  actions: { display: 'flex', alignItems: 'center', gap: tokens.spacingHorizontalS, marginInlineStart: 'auto' },
  waiting: { justifyContent: 'flex-start' },
});

/** A printer: its name, its badges, and at the end what can be done with it. */
export function PrinterRow({ name, badges, children }: { name: string; badges: ReactNode; children: ReactNode }) {
  const styles = useStyles();
  return (
    <div ref={passesFocusOn} role="group" aria-label={name} className={styles.row}>
      <span className={styles.name}>{name}</span>
      {badges}
      <div className={styles.actions}>{children}</div>
    </div>
  );
}

interface TestButtonProps {
  label: string;
  busyLabel: string;
  /**
   * A function rather than a promise, so that the test starts on the click and not while
   * rendering.
   */
  test: () => Promise<unknown>;
}

export function TestButton({ label, busyLabel, test }: TestButtonProps) {
  // While busy the button stays focusable, so keyboard users keep their place when its label
  // changes.
  const { busy, run } = useAction();
  return (
    <Button size="small" disabledFocusable={busy} onClick={() => void run(() => notifyWhenFailed(test()))}>
      {busy ? busyLabel : label}
    </Button>
  );
}

export const Status = ({ text, color }: { text: string; color: BadgeProps['color'] }) => (
  <Badge appearance="tint" color={color}>
    {text}
  </Badge>
);

export function Waiting({ label }: { label: string }) {
  return <Spinner size="tiny" label={label} className={useStyles().waiting} />;
}

export const RefreshButton = ({ disabled, onClick }: { disabled?: boolean; onClick: () => void }) => (
  <Button size="small" icon={<ArrowClockwiseRegular />} disabledFocusable={disabled} onClick={onClick}>
    Refresh
  </Button>
);

/** Stands last in a list of printers that were found, for one that is plugged in or installed only now. */
export const LOOK_AGAIN = { value: 'again', label: 'Look again' };
