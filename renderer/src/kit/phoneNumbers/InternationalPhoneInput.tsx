import { useRef, useState, type KeyboardEvent } from 'react';
import { Input, makeStyles, tokens } from '@fluentui/react-components';
import { examplePhoneDigits, flagPhoneLocalDigits, sanitizeFlagPhoneInput } from '#shared/phoneNumbers/phoneNumbers';
import { writeAnew } from '../fields/figureBoxes';
import { CountryPicker } from './CountryPicker';

interface InternationalPhoneInputProps {
  /** Lower case. */
  countryIso: string;
  dialCode: string;
  /** The national digits. */
  digits: string;
  onCountryChange: (countryIso: string, dialCode: string) => void;
  onDigitsChange: (digits: string) => void;
  onBlur?: () => void;
  invalid?: boolean;
  placeholder?: string;
  id?: string;
}

const useStyles = makeStyles({
  row: { display: 'flex', flexWrap: 'wrap', gap: tokens.spacingHorizontalS },
  digits: { flexGrow: 1, flexBasis: 0, minWidth: '160px' },
});

/**
 * A phone number: the country's flag, and a box for the national number. The box keeps what is typed, with blanks and
 * prefixes; the form hears only of the national digits.
 */
export function InternationalPhoneInput(props: InternationalPhoneInputProps) {
  const { countryIso, dialCode, digits, onCountryChange, onDigitsChange, onBlur, invalid, placeholder, id } = props;
  const styles = useStyles();
  const [{ text, reported }, setTyped] = useState({ text: digits, reported: digits });
  // The form holds another number than this box told it: another record was opened.
  if (digits !== reported) setTyped({ text: digits, reported: digits });

  const box = useRef<HTMLInputElement>(null);
  /** Tab leads to the flag first, but whoever types a number there means the number. */
  const goToDigits = ({ key, target }: KeyboardEvent): void => {
    if (/^[\d+]$/.test(key) && target instanceof HTMLButtonElement) writeAnew(box.current);
  };

  const type = (raw: string): void => {
    const shown = sanitizeFlagPhoneInput(raw);
    const national = flagPhoneLocalDigits(shown, dialCode);
    setTyped({ text: shown, reported: national });
    onDigitsChange(national);
  };

  return (
    <div className={styles.row} dir="ltr" onKeyDown={goToDigits}>
      <CountryPicker countryIso={countryIso} onChange={(country) => onCountryChange(country.iso, country.dialCode)} />
      <Input
        id={id}
        ref={box}
        className={styles.digits}
        type="tel"
        autoComplete="tel-national"
        value={text}
        placeholder={placeholder ?? examplePhoneDigits(countryIso) ?? 'Phone number'}
        aria-invalid={invalid}
        onChange={(_, { value }) => type(value)}
        onBlur={onBlur}
      />
    </div>
  );
}
