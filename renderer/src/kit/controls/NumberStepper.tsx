/*
 * Shows a number in a small frame, with one button above the other to raise or lower it. It keeps
 * no state: a press works out the next text from `value` and hands it to `onChange`, and the
 * number changes only once the caller passes that text back.
 */
import { Button, makeStyles, tokens } from '@fluentui/react-components';
import { ChevronDown12Regular, ChevronUp12Regular } from '@fluentui/react-icons';

interface NumberStepperProps {
  value: string;
  /**
   * The lowest number that a press can give, 0 if left out. There is no upper limit.
   */
  min?: number;
  onChange: (value: string) => void;
  suffix?: string;
  /** The name that a screen reader gives the number. */
  label?: string;
}

const useStyles = makeStyles({
  stepper: { display: 'inline-flex', alignItems: 'center', gap: tokens.spacingHorizontalS, flexShrink: 0 },
  box: {
    display: 'inline-grid',
    gridTemplateColumns: 'minmax(40px, auto) 24px',
    alignItems: 'center',
    border: `${tokens.strokeWidthThin} solid ${tokens.colorNeutralStroke1}`,
    borderRadius: tokens.borderRadiusMedium,
  },
  value: { gridRow: 'span 2', paddingInline: tokens.spacingHorizontalS, textAlign: 'center' },
  step: { minWidth: '24px', height: '16px', padding: 0 },
  suffix: { color: tokens.colorNeutralForeground3 },
});

/** A whole number, kept as text, that goes up and down by one. */
export function NumberStepper({ value, min = 0, onChange, suffix, label }: NumberStepperProps) {
  const styles = useStyles();
  const stepBy = (step: number) => ({
    appearance: 'subtle' as const,
    size: 'small' as const,
    className: styles.step,
    // Text without a leading whole number counts as 0. With `min` 0, "7" goes up to "8", and "0"
    // goes down to -1, which is lifted to "0" again. With `min` 5, "2" goes straight to "5".
    onClick: () => onChange(String(Math.max(min, (Number.parseInt(value, 10) || 0) + step))),
  });
  return (
    <span role="group" aria-label={label} className={styles.stepper}>
      <span className={styles.box}>
        <output className={styles.value}>{value}</output>
        <Button {...stepBy(1)} aria-label="Increase">
          <ChevronUp12Regular />
        </Button>
        <Button {...stepBy(-1)} aria-label="Decrease">
          <ChevronDown12Regular />
        </Button>
      </span>
      {suffix && <span className={styles.suffix}>{suffix}</span>}
    </span>
  );
}
