import type { ReactNode } from 'react';
import { Checkbox, Field, Input, Link, makeStyles } from '@fluentui/react-components';
import { setVal, toggleCheck, useSettings } from '#data/settings/settingsStore';
import { InfoTip, SETTING_ROW } from '#kit';
import type { CheckKey } from '#shared/settings/settings';

const useStyles = makeStyles({
  choice: { display: 'flex', alignItems: 'center', flexWrap: 'wrap', gap: '6px', padding: '4px 8px' },
  control: { marginInlineStart: 'auto', maxWidth: '100%' },
  text: { display: 'flex', alignItems: 'flex-end', padding: '2px 8px', '& .fui-Input': { minWidth: 0 } },
  box: { marginInlineStart: '-8px' },
  field: { flex: 1, minWidth: 0 },
  label: { display: 'inline-flex', alignItems: 'center', gap: '6px' },
  picture: { display: 'flex', alignItems: 'center', flexWrap: 'wrap' },
});

/** A label, with its control at the end of the line. */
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
  field: `company${'Name' | 'Address' | 'Email' | 'Phone' | 'Tin'}` | `bank${'Name' | 'AccountNo' | 'Ifsc'}`;
  label: string;
  /** The placeholder alone says what it is. */
  hidesLabel?: boolean;
  placeholder?: string;
  info?: string;
  /** The switch that lets it be printed. */
  check?: CheckKey;
}

export function TextRow({ field, label, hidesLabel, placeholder, info, check }: PrintedText) {
  const styles = useStyles();
  const { vals, checks } = useSettings();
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
        <Input
          aria-label={label}
          placeholder={placeholder}
          value={vals[field] ?? ''}
          onChange={(_, { value }) => setVal(field, value)}
        />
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
  return (
    <div {...SETTING_ROW} className={styles.picture}>
      <Checkbox label={label} checked={checks[check]} onChange={() => toggleCheck(check)} />
      <Link onClick={() => void onPick()}>{link}</Link>
    </div>
  );
}
