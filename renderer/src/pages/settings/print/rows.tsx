/*
 * Draws the setting rows for printed documents: a label with any control, a text with an optional
 * switch, and a switch with a link for picking a picture. The text and picture rows read the
 * settings through useSettings and write each change straight back, so they hold no draft that
 * could differ from the store. ChoiceRow knows nothing of the settings and only lays out the
 * control it is given.
 */
import type { ReactNode } from 'react';
import {
  Checkbox,
  Field,
  Input,
  Link,
  Spinner,
  Textarea,
  makeStyles,
  mergeClasses,
  tokens,
} from '@fluentui/react-components';
import { setSettings, toggleCheck, useSettings } from '#data/settings/settingsStore';
import { InfoTip, SETTING_ROW, useAction } from '#kit';
import { typedDescription } from '#shared/printing/printout';
import { withUnsentNoted } from '#services/account';
import type { CheckKey } from '#shared/settings/settings';

const useStyles = makeStyles({
  choice: {
    display: 'flex',
    alignItems: 'center',
    flexWrap: 'wrap',
    gap: tokens.spacingHorizontalSNudge,
    paddingBlock: tokens.spacingVerticalXS,
  },
  control: { marginInlineStart: 'auto', maxWidth: '100%' },
  text: {
    display: 'flex',
    alignItems: 'flex-end',
    paddingBlock: tokens.spacingVerticalXXS,
    '& .fui-Input': { minWidth: 0 },
  },
  // On a page that reads from right to left, a phone number's plus sign would otherwise move to its end.
  typed: { unicodeBidi: 'plaintext' },
  lines: { minHeight: 0, fieldSizing: 'content', paddingBlock: tokens.spacingVerticalXS },
  box: { marginInlineStart: `calc(-1 * ${tokens.spacingHorizontalS})` },
  field: { flex: 1, minWidth: 0 },
  label: { display: 'inline-flex', alignItems: 'center', gap: tokens.spacingHorizontalSNudge },
  picture: { display: 'flex', alignItems: 'center', flexWrap: 'wrap' },
});

/** A label with its control at the end of the line. */
export function ChoiceRow({ label, info, children }: { label: string; info?: string; children: ReactNode }) {
  const styles = useStyles();
  return (
    <div {...SETTING_ROW} className={styles.choice}>
      <span>{label}</span>
      <InfoTip content={info} />
      <div className={styles.control}>{children}</div>
    </div>
  );
}

export interface PrintedText {
  /**
   * Also the key in vals under which the text is stored. The templates expand to names such as
   * companyTin and bankIfsc, so a name added here must exist there too.
   */
  field:
    | `company${'Name' | 'Address' | 'Email' | 'Phone' | 'Tin'}`
    | `bank${'Name' | 'AccountNo' | 'Ifsc'}`
    | 'description'
    | 'terms';
  /**
   * Needed even when hidesLabel is set, because it is the accessible name of the box and, after
   * the word Print, of its checkbox.
   */
  label: string;
  /** The box shows only its placeholder, without a label. */
  hidesLabel?: boolean;
  placeholder?: string;
  /** The text may have several lines, which an `Input` would join into one. */
  hasLines?: boolean;
  /**
   * Stands in a tip beside the visible label, so it does not appear when hidesLabel is set.
   */
  info?: string;
  /** The switch that decides whether the text is printed. */
  check?: CheckKey;
}

/**
 * The switch and the text are independent: turning the switch off leaves the text in place and
 * still editable.
 */
export function TextRow({ field, label, hidesLabel, placeholder, hasLines, info, check }: PrintedText) {
  const styles = useStyles();
  const { vals, checks } = useSettings();
  // Shared by the one-line and the many-line box, so both behave alike. The description is read
  // through typedDescription, any other field directly. The fallback to an empty string keeps the
  // box controlled when nothing is stored yet.
  const box = {
    'aria-label': label,
    placeholder,
    value: field === 'description' ? typedDescription(vals) : (vals[field] ?? ''),
    // Runs at each keystroke and passes on just the field that changed, not the whole of vals.
    onChange: (_: unknown, { value }: { value: string }) => setSettings({ vals: withUnsentNoted({ [field]: value }) }),
  };
  const caption = (
    <span className={styles.label}>
      {label}
      <InfoTip content={info} />
    </span>
  );
  return (
    <div {...SETTING_ROW} className={styles.text}>
      {check && (
        <Checkbox
          className={styles.box}
          aria-label={`Print ${label}`}
          checked={checks[check]}
          onChange={() => toggleCheck(check)}
        />
      )}
      <Field className={styles.field} label={hidesLabel ? undefined : { children: caption }}>
        {hasLines ? (
          <Textarea {...box} rows={1} textarea={{ className: mergeClasses(styles.typed, styles.lines) }} />
        ) : (
          <Input {...box} input={{ className: styles.typed }} />
        )}
      </Field>
    </div>
  );
}

interface PictureRowProps {
  check: CheckKey;
  label: string;
  link: string;
  onPick: () => Promise<void>;
}

export function PictureRow({ check, label, link, onPick }: PictureRowProps) {
  const styles = useStyles();
  const { checks } = useSettings();
  // While a pick is under way, busy disables the link against a second pick and shows the spinner.
  // The link stays focusable meanwhile, so a keyboard user does not lose their place.
  const { busy, run } = useAction();
  return (
    <div {...SETTING_ROW} className={styles.picture}>
      <Checkbox label={label} checked={checks[check]} onChange={() => toggleCheck(check)} />
      <Link disabledFocusable={busy} onClick={() => void run(onPick)}>
        {link}
      </Link>
      {busy && <Spinner size="extra-tiny" aria-label="Working" />}
    </div>
  );
}
