import { useRef, useState, type KeyboardEvent, type Ref } from 'react';
import {
  makeStyles,
  mergeClasses,
  renderDropdown_unstable,
  tokens,
  useComboboxContextValues,
  useDropdownStyles_unstable,
  useDropdown_unstable,
  type DropdownProps as LookProps,
} from '@fluentui/react-components';
import { bestMatches } from '#basics/bestMatches';
import { writesText } from '#shared/shortcuts/accelerator';
import { ONE_LINE } from '../theme/oneLine';
import { optOf } from './ChoiceBox';
import { goToNextField } from './goOn';
import { usePickList, type PickListProps, type PickOption } from './pickList';

type Look = Pick<LookProps, 'aria-invalid' | 'aria-label' | 'className' | 'disabled' | 'placeholder' | 'size'>;

interface DropdownProps<Value extends string> extends Look, Pick<PickListProps<PickOption>, 'onTaken'> {
  /** A text that is both stored and shown, or the two apart. */
  options: readonly (Value | { value: Value; label: string })[];
  value: string;
  onChange: (value: Value) => void;
  /** What the box shows, if that isn't the chosen line's own text. */
  text?: string;
  /** The line that opens a form instead of choosing something. */
  add?: { value: string; label: string; open: () => void };
  /** Leaves more room for the text, as in the cell of a table. */
  isTight?: boolean;
  ref?: Ref<HTMLButtonElement>;
}

const LOST = '?';

/** After a longer pause, the next letter begins a new search. */
const SEARCH_PAUSE_MS = 1000;

/** As high as an `Input` of the same size at every text size. Fluent's own grows with the text, and an input doesn't. */
const useStyles = makeStyles({
  box: { minWidth: '120px' },
  small: { paddingTop: 0, paddingBottom: 0, minHeight: '22px' },
  medium: { paddingTop: 0, paddingBottom: 0, minHeight: '30px' },
  large: { paddingTop: 0, paddingBottom: 0, minHeight: '38px' },
  tight: { columnGap: 0, paddingInlineStart: tokens.spacingHorizontalS, paddingInlineEnd: tokens.spacingHorizontalXS },
  text: { minHeight: '1lh', ...ONE_LINE },
});

/**
 * A drop-down for one choice from a short list. It has the keys of a `PickBox`, but is a button, on which a finger opens no
 * keyboard. On a closed list with a choice, Enter takes that and goes on, as in every other box.
 */
export function Dropdown<Value extends string>(props: DropdownProps<Value>) {
  const { options, value, onChange, text, add, onTaken = goToNextField, isTight, ref, className, ...look } = props;
  const styles = useStyles();
  const [typed, setTyped] = useState('');
  const lastTypedAt = useRef(0);

  const choices = options.map((option) => optOf(option));
  const all: PickOption[] = choices.map(({ value: key, label }) => ({ key, text: label }));
  const matching = (sought: string) => bestMatches(all, sought, (line) => line.text);
  const { box, list, open, targetRef, show, close, seek, move, enter } = usePickList<PickOption, HTMLButtonElement>(
    {
      value: typed,
      onType: setTyped,
      pickedKey: typed || !value ? undefined : value,
      options: (sought) => {
        const found = matching(sought);
        const lost = `"${sought}" isn't in this list. Choose a line, or press Esc.`;
        return [
          ...(found.length > 0 || !sought ? [] : [{ key: LOST, text: lost, isAction: true, isNotice: true }]),
          ...(add ? [{ key: add.value, text: add.label, isAction: true }] : []),
          ...(found.length > 0 ? found : all),
        ];
      },
      onPick: ({ key, isAction }) => {
        const chosen = choices.find((choice) => choice.value === key);
        if (isAction) add?.open();
        else if (chosen && chosen.value !== value) onChange(chosen.value);
      },
      onTaken,
    },
    ref,
  );
  if (typed && !open) setTyped('');

  /** The text after one more key. A letter that leads nowhere begins a new search after a pause, or if it is repeated. */
  const textWith = (key: string, typedAt: number): string => {
    if (key === 'Backspace') return typed.slice(0, -1);
    const longer = typed + key.toLowerCase();
    const mayBeginAnew = typedAt - lastTypedAt.current > SEARCH_PAUSE_MS || longer === key.repeat(longer.length);
    return mayBeginAnew && matching(longer).length === 0 ? key.toLowerCase() : longer;
  };
  const press = (event: KeyboardEvent<HTMLButtonElement>): void => {
    const { key, timeStamp } = event;
    const isTyped = writesText(event);
    if (typed ? isTyped || key === 'Backspace' : isTyped && key !== ' ') {
      event.preventDefault();
      seek(textWith(key, timeStamp));
      lastTypedAt.current = timeStamp;
    } else if (key === 'Enter' && !open) {
      event.preventDefault();
      if (!value || onTaken() === false) show();
    } else if (open && (key === 'Home' || key === 'End')) {
      event.preventDefault();
      move(key === 'End' ? Infinity : -Infinity);
    } else box.onKeyDown(event);
  };

  const shown = typed || (text ?? choices.find((choice) => choice.value === value)?.label ?? value);
  const state = useDropdown_unstable(
    { ...look, className: mergeClasses(styles.box, className), value: shown, open: false, root: { ref: targetRef } },
    box.ref,
  );
  const context = useComboboxContextValues(state);
  useDropdownStyles_unstable(state);
  const button: typeof state.button = {
    ...state.button,
    ...box,
    ref: state.button.ref,
    className: mergeClasses(state.button.className, styles[state.size], isTight && styles.tight),
    // Plain text would wrap over several lines, and from right to left "38 × 25 mm" would begin with its unit.
    children: <bdi className={styles.text}>{shown || look.placeholder}</bdi>,
    onKeyDown: press,
    onClick: ({ detail: clicks }) => {
      if (!open) show();
      // The space bar clicks, too, and takes the line.
      else if (clicks === 0) enter();
      else close();
    },
  };
  return (
    <>
      {renderDropdown_unstable({ ...state, button, listbox: undefined }, context)}
      {list}
    </>
  );
}
