/*
 * Lets a user choose the country of a phone number from a list in a popover, by mouse, arrow keys
 * or typed letters. The caller holds the choice: a new one goes out through `onChange` and comes
 * back as `countryIso`, which marks its row and scrolls to it. Arrow keys and typing therefore
 * choose at once and leave the list open, Enter only closes it, and a click does both. The rows
 * take no focus themselves; the list has it and names the current row by `aria-activedescendant`.
 */
import { useEffect, useId, useRef, useState, type KeyboardEvent } from 'react';
import {
  Button,
  Popover,
  PopoverSurface,
  PopoverTrigger,
  makeStyles,
  mergeClasses,
  tokens,
} from '@fluentui/react-components';
import { findPhoneCountry, phoneCountries, type PhoneCountry } from '#shared/phoneNumbers/countries';
import { MARKED } from '../theme/marked';
import { flagOf } from './flags';

/** After so long without a key the search starts anew. */
const SEARCH_PAUSE_MS = 1200;

/**
 * The surface shrinks in a container narrower than 364px: at 320px it is 320 - 64 = 256px wide,
 * not 300px.
 */
const useStyles = makeStyles({
  button: { width: '48px', minWidth: '48px', height: '32px', padding: '0' },
  flag: {
    width: '24px',
    height: '16px',
    borderRadius: tokens.borderRadiusMedium,
    boxShadow: `0 0 0 1px ${tokens.colorNeutralStroke2}`,
  },
  surface: { boxSizing: 'border-box', width: 'min(300px, calc(100cqi - 64px))', padding: tokens.spacingHorizontalXS },
  list: { maxHeight: '280px', overflowY: 'auto', outlineStyle: 'none' },
  country: {
    display: 'flex',
    alignItems: 'center',
    gap: tokens.spacingHorizontalS,
    padding: `${tokens.spacingVerticalSNudge} ${tokens.spacingHorizontalS}`,
    borderRadius: tokens.borderRadiusMedium,
    cursor: 'pointer',
    ':hover': { backgroundColor: tokens.colorNeutralBackground1Hover },
  },
  selected: { ...MARKED, fontWeight: tokens.fontWeightSemibold },
  name: { flexGrow: 1, minWidth: 0 },
  code: { color: tokens.colorNeutralForeground3 },
});

interface CountryPickerProps {
  /**
   * Compared as it stands with each `iso` of the list, so its case has to match. Without a match
   * no row is marked and the button's label says "none".
   */
  countryIso: string;
  onChange: (country: PhoneCountry) => void;
}

/** A button with the country's flag that opens the list of all countries. Typing finds one by its name. */
export function CountryPicker({ countryIso, onChange }: CountryPickerProps) {
  const styles = useStyles();
  const [open, setOpen] = useState(false);
  const selected = phoneCountries().find(({ iso }) => iso === countryIso);
  return (
    <Popover open={open} onOpenChange={(_, data) => setOpen(data.open)} positioning="below-start" trapFocus>
      <PopoverTrigger disableButtonEnhancement>
        <Button
          className={styles.button}
          aria-haspopup="listbox"
          aria-label={`Country: ${selected ? `${selected.name} +${selected.dialCode}` : 'none'}`}
        >
          <Flag countryIso={countryIso} />
        </Button>
      </PopoverTrigger>
      <PopoverSurface className={styles.surface}>
        <CountryList countryIso={countryIso} onChange={onChange} onDone={() => setOpen(false)} />
      </PopoverSurface>
    </Popover>
  );
}

function CountryList({ countryIso, onChange, onDone }: CountryPickerProps & { onDone: () => void }) {
  const styles = useStyles();
  const id = useId();
  const search = useSearchText();
  const isOnMatch = useRef(false);
  const countries = phoneCountries();

  // Runs when the list appears and after each change of the choice, so a row reached by arrow key
  // comes into view too.
  useEffect(() => scrollTo(`${id}${countryIso}`), [id, countryIso]);

  // Also takes what a step past either end finds: ArrowUp on the first country reads index -1,
  // which is undefined and changes nothing.
  const choose = (country: PhoneCountry | undefined): void => {
    if (country && country.iso !== countryIso) onChange(country);
  };
  const find = (key: string): void => {
    const found = findPhoneCountry(search(key));
    choose(found);
    isOnMatch.current = found !== undefined;
    // The chosen one may have been scrolled away.
    if (found) scrollTo(`${id}${found.iso}`);
  };
  const pressKey = (event: KeyboardEvent): void => {
    if (event.ctrlKey || event.metaKey || event.altKey) return;
    // This is -1 for a country that isn't in the list, and a step down then leads to the first
    // one.
    const at = countries.findIndex(({ iso }) => iso === countryIso);
    // The first arrow key after typing stays on the match.
    const by = isOnMatch.current ? 0 : 1;
    const steps: Record<string, () => void> = {
      ArrowDown: () => choose(countries[at + by]),
      ArrowUp: () => choose(countries[at - by]),
      Home: () => choose(countries[0]),
      End: () => choose(countries.at(-1)),
      Enter: onDone,
    };
    // Single letters, the blank and Backspace go to the search. Other keys, such as Tab, keep
    // their default, as the next line returns before `preventDefault`.
    const step = steps[event.key] ?? (/^([a-z ]|Backspace)$/i.test(event.key) ? () => find(event.key) : undefined);
    if (!step) return;
    event.preventDefault();
    // Reset after `by` was worked out and before the step, since `find` may set it again. After a
    // match at index 5, the first ArrowDown stays at 5 and the second goes to 6.
    isOnMatch.current = false;
    step();
  };

  return (
    <div
      role="listbox"
      aria-label="Country"
      tabIndex={0}
      aria-activedescendant={`${id}${countryIso}`}
      className={styles.list}
      onKeyDown={pressKey}
    >
      {countries.map((country) => (
        <div
          key={country.iso}
          id={`${id}${country.iso}`}
          role="option"
          aria-selected={country.iso === countryIso}
          className={mergeClasses(styles.country, country.iso === countryIso && styles.selected)}
          onClick={() => {
            choose(country);
            onDone();
          }}
        >
          <Flag countryIso={country.iso} />
          <span className={styles.name}>{country.name}</span>
          <span className={styles.code} dir="ltr">
            +{country.dialCode}
          </span>
        </div>
      ))}
    </div>
  );
}

function scrollTo(optionId: string): void {
  document.getElementById(optionId)?.scrollIntoView({ block: 'nearest' });
}

function Flag({ countryIso }: { countryIso: string }) {
  const styles = useStyles();
  return <img className={styles.flag} src={flagOf(countryIso)} alt="" loading="lazy" />;
}

/** Adds a key to the search text and answers the text. */
function useSearchText(): (key: string) => string {
  // Kept in a ref, as the text has to outlast the redraw that a choice causes, but is itself never
  // drawn.
  const text = useRef('');
  const clearing = useRef<ReturnType<typeof setTimeout>>(undefined);
  useEffect(() => () => clearTimeout(clearing.current), []);
  return (key) => {
    clearTimeout(clearing.current);
    // Each key starts the pause anew: "p" and then "a" within 1200 ms search for "pa", but after a
    // longer wait for "a" alone.
    clearing.current = setTimeout(() => (text.current = ''), SEARCH_PAUSE_MS);
    return (text.current = key === 'Backspace' ? text.current.slice(0, -1) : text.current + key);
  };
}
