/*
 * Lets the user tick choices in a popover and hands them over as one list. The choices in force
 * belong to the caller and arrive as `applied`, while `ticked` is a draft that only the boxes
 * change. Clear and Apply both report through `apply`, which also closes the popover; closing it
 * another way reports nothing.
 */
import { useState } from 'react';
import {
  Button,
  Checkbox,
  Popover,
  PopoverSurface,
  PopoverTrigger,
  makeStyles,
  tokens,
} from '@fluentui/react-components';
import { FilterFilled, FilterRegular } from '@fluentui/react-icons';

/**
 * Reserved: an option with this value acts as "no filter", so no real choice may use it.
 */
const ALL = 'all';

/** A filter of which several choices hold at once. The choice "all" stands for no filter, and is never ticked with others. */
export interface MultiFilterConfig<Value extends string = string> {
  /** The name of the button: "Filter Parties". */
  label: string;
  options: readonly { value: Value | typeof ALL; label: string }[];
  /**
   * For no filter pass `all`, not an empty list: the funnel looks plain only when `all` is in
   * here. It follows this list and not the draft.
   */
  applied: readonly (Value | typeof ALL)[];
  onApply: (values: readonly (Value | typeof ALL)[]) => void;
}

const useStyles = makeStyles({
  surface: { display: 'flex', flexDirection: 'column', minWidth: '180px', padding: tokens.spacingHorizontalS },
  buttons: {
    display: 'grid',
    gridTemplateColumns: '1fr 1fr',
    gap: tokens.spacingHorizontalS,
    marginTop: tokens.spacingVerticalS,
  },
  filtering: { color: tokens.colorStatusDangerForeground1 },
});

/** A funnel that opens tick boxes. The ticks count only once they are applied. */
export function MultiFilter<Value extends string>({ label, options, applied, onApply }: MultiFilterConfig<Value>) {
  const styles = useStyles();
  const [open, setOpen] = useState(false);
  const [ticked, setTicked] = useState(applied);
  const handleFilterToggle = (value: Value | typeof ALL): void => {
    // Dropping `all` here unticks it once a real choice is ticked: from `all`, ticking "a" leaves
    // just "a".
    const others = ticked.filter((other) => other !== value && other !== ALL);
    const next = ticked.includes(value) ? others : [...others, value];
    // The draft is never left empty by a toggle: unticking "a" when it stands alone gives `all`.
    // Pressing `all` gives `all` too, so it can't be unticked by itself.
    setTicked(value === ALL || next.length === 0 ? [ALL] : next);
  };
  const apply = (values: typeof applied): void => {
    onApply(values);
    setOpen(false);
  };
  return (
    <Popover
      trapFocus
      positioning="below-start"
      open={open}
      onOpenChange={(_, { open: next }) => {
        // The initial value of `useState` counts only at the first render, so the draft is copied
        // anew at each opening. Without this, ticks that were dropped earlier would come back.
        if (next) setTicked(applied);
        setOpen(next);
      }}
    >
      <PopoverTrigger disableButtonEnhancement>
        <Button
          appearance="subtle"
          size="small"
          icon={applied.includes(ALL) ? <FilterRegular /> : <FilterFilled className={styles.filtering} />}
          aria-label={label}
        />
      </PopoverTrigger>
      <PopoverSurface className={styles.surface} aria-label={label}>
        {options.map(({ value, label: text }) => (
          <Checkbox
            key={value}
            label={text}
            checked={ticked.includes(value)}
            onChange={() => handleFilterToggle(value)}
          />
        ))}
        <div className={styles.buttons}>
          <Button size="small" onClick={() => apply([ALL])}>
            Clear
          </Button>
          <Button size="small" appearance="primary" onClick={() => apply(ticked)}>
            Apply
          </Button>
        </div>
      </PopoverSurface>
    </Popover>
  );
}
