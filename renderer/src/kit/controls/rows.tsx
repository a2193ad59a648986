/*
 * Lays out the lines of a settings page: a label with a control at its end, the same with a
 * switch, or a checkbox with its label beside it. The switch line is built on `SettingRow`, while
 * the checkbox line has a layout of its own; both carry `SETTING_ROW`. Values stay with the
 * caller, which gets each change through `onChange` and passes the new `checked` back.
 */
import { useId, type ReactNode } from 'react';
import { Checkbox, Switch, makeStyles, tokens, typographyStyles } from '@fluentui/react-components';
import { InfoRegular } from '@fluentui/react-icons';
import { Tip } from './Tip';

/**
 * Spread these attributes over an element that has a setting's label inside. A search for settings then outlines it.
 */
export const SETTING_ROW = { 'data-setting-row': '' } as const;

/**
 * In `row`, the texts ask for 200px and grow from there. A control that doesn't fit beside them
 * wraps onto the next line, while `minWidth: 0` and `overflowWrap` let a long word break instead
 * of widening the page.
 */
const useStyles = makeStyles({
  row: {
    display: 'flex',
    alignItems: 'center',
    justifyContent: 'space-between',
    flexWrap: 'wrap',
    gap: `${tokens.spacingVerticalS} ${tokens.spacingHorizontalL}`,
    paddingBlock: tokens.spacingVerticalS,
  },
  texts: { display: 'flex', flexDirection: 'column', flex: '1 1 200px', minWidth: 0, overflowWrap: 'anywhere' },
  label: { fontWeight: tokens.fontWeightSemibold },
  caption: {
    color: tokens.colorNeutralForeground3,
    ...typographyStyles.caption1,
  },
  check: { display: 'flex', alignItems: 'center', gap: tokens.spacingHorizontalXS },
  tip: {
    display: 'inline-flex',
    flexShrink: 0,
    color: tokens.colorNeutralForeground3,
    fontSize: tokens.fontSizeBase400,
    cursor: 'help',
  },
});

interface SettingRowProps {
  label: string;
  /**
   * The caption under the label. It sits in a `div`, so it may hold more than plain text.
   */
  sub?: ReactNode;
  /** Lets a control name itself by the label. */
  labelId?: string;
  children?: ReactNode;
}

/** A label with its caption, and the control at the end of the line, or under it where there is no room. */
export function SettingRow({ label, sub, labelId, children }: SettingRowProps) {
  const styles = useStyles();
  return (
    <div {...SETTING_ROW} className={styles.row}>
      <div className={styles.texts}>
        <span id={labelId} className={styles.label}>
          {label}
        </span>
        {sub && <div className={styles.caption}>{sub}</div>}
      </div>
      {children}
    </div>
  );
}

interface SwitchProps {
  label: string;
  checked: boolean;
  onChange: (checked: boolean) => void;
}

export function ToggleSwitchRow({ label, sub, checked, onChange }: SwitchProps & { sub?: string }) {
  // The switch has no label of its own. It takes its name from the label's span through this id,
  // which leaves the caption out of the name.
  const labelId = useId();
  return (
    <SettingRow label={label} sub={sub} labelId={labelId}>
      <Switch aria-labelledby={labelId} checked={checked} onChange={(_, data) => onChange(data.checked)} />
    </SettingRow>
  );
}

export function InfoTip({ content }: { content?: string }) {
  const styles = useStyles();
  // No text, no sign: callers can pass an optional text on without a check. The icon says nothing
  // by itself, so the tip's text serves as its name (`relationship="label"`), and `tabIndex` lets
  // the keyboard open it.
  if (!content) return null;
  return (
    <Tip content={content} relationship="label">
      <span role="img" tabIndex={0} className={styles.tip}>
        <InfoRegular />
      </span>
    </Tip>
  );
}

interface CheckRowProps extends SwitchProps {
  info?: string;
  changeText?: boolean;
  disabled?: boolean;
}

export function CheckRow({ label, checked, onChange, info, changeText, disabled }: CheckRowProps) {
  const styles = useStyles();
  // Fluent UI may report "mixed" as well as true or false. The comparison with `true` turns that
  // into false, so `onChange` gets a plain boolean.
  return (
    <div {...SETTING_ROW} className={styles.check}>
      <Checkbox
        label={label}
        checked={checked}
        disabled={disabled}
        onChange={(_, data) => onChange(data.checked === true)}
      />
      <InfoTip content={info} />
      {changeText && <span className={styles.caption}>Change Text</span>}
    </div>
  );
}
