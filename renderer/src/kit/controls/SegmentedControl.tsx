import type { ReactElement } from 'react';
import { Button, makeStyles, tokens } from '@fluentui/react-components';

export interface SegmentOption<Key extends string = string> {
  key: Key;
  label: string;
  icon?: ReactElement;
  sub?: string;
}

interface SegmentedControlProps<Key extends string> {
  options: readonly SegmentOption<Key>[];
  value: Key;
  onChange: (key: Key) => void;
  /** A compact one leaves the options' `sub` out. */
  size?: 'regular' | 'compact';
  /** The name that a screen reader gives the choice. */
  label?: string;
}

const useStyles = makeStyles({
  frame: {
    display: 'inline-flex',
    // A `Field` would stretch the frame beyond its last choice.
    justifySelf: 'start',
    flexWrap: 'wrap',
    gap: tokens.spacingHorizontalXXS,
    padding: tokens.spacingHorizontalXXS,
    border: `${tokens.strokeWidthThin} solid ${tokens.colorNeutralStroke1}`,
    borderRadius: tokens.borderRadiusXLarge,
  },
  segment: { minWidth: 0 },
});

/** A few choices side by side, of which one holds. */
export function SegmentedControl<Key extends string>({
  options,
  value,
  onChange,
  size,
  label,
}: SegmentedControlProps<Key>) {
  const styles = useStyles();
  const isCompact = size === 'compact';
  return (
    <div role="group" aria-label={label} className={styles.frame}>
      {options.map((option) => (
        <Button
          key={option.key}
          className={styles.segment}
          appearance={option.key === value ? 'primary' : 'subtle'}
          aria-pressed={option.key === value}
          size={isCompact ? 'small' : 'medium'}
          icon={option.icon}
          onClick={() => onChange(option.key)}
        >
          <bdi>{option.sub && !isCompact ? `${option.label} · ${option.sub}` : option.label}</bdi>
        </Button>
      ))}
    </div>
  );
}
