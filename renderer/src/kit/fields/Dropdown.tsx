import {
  Children,
  isValidElement,
  useEffect,
  useRef,
  useState,
  type KeyboardEvent,
  type ReactNode,
  type Ref,
  type RefObject,
} from 'react';
import { flushSync } from 'react-dom';
import {
  makeStyles,
  mergeClasses,
  tokens,
  renderDropdown_unstable,
  useComboboxContextValues,
  useDropdownStyles_unstable,
  useDropdown_unstable,
  type DropdownProps,
  type DropdownState,
  type OptionProps,
} from '@fluentui/react-components';
import { bestMatches } from '#basics/bestMatches';
import { AddOption } from './AddOption';
import { ShownChoice } from './ShownChoice';
import { goToNextField } from './goOn';
import { HEARS_TAB } from './hearsTab';
import { holdFocused } from './openList';

interface ListProps extends DropdownProps {
  ref?: Ref<HTMLButtonElement>;
  /**
   * Goes on when Enter or a click has taken a line. In a dialog that is to its next field, unless this says otherwise. It
   * answers false if there is nowhere to go.
   */
  onTaken?: () => boolean | void;
}

/** The line of an open list that somebody went to, and the key that led there. */
interface WentTo {
  by: KeyboardEvent<HTMLButtonElement>;
  line: ReturnType<DropdownState['getOptionById']>;
}

/** After a longer pause, the next letter begins a new search. */
const SEARCH_PAUSE_MS = 1000;

/** As high as an `Input` of the same size at every text size. Fluent's own grows with the text, and an input doesn't. */
const useStyles = makeStyles({
  small: { paddingTop: 0, paddingBottom: 0, minHeight: '22px' },
  medium: { paddingTop: 0, paddingBottom: 0, minHeight: '30px' },
  large: { paddingTop: 0, paddingBottom: 0, minHeight: '38px' },
  // Without a limit, a long list leaves its box and takes the window's whole height.
  list: { maxHeight: 'min(328px, 45vh)' },
  lost: {
    padding: `${tokens.spacingVerticalSNudge} ${tokens.spacingHorizontalS}`,
    color: tokens.colorStatusDangerForeground1,
  },
});

/**
 * A list that is wider than its box may reach past either side of it. Fluent's own jumps beside a box at the window's
 * edge, and covers what is there.
 */
const BENEATH: DropdownProps['positioning'] = {
  autoSize: false,
  fallbackPositions: ['below-end', 'above-start', 'above-end'],
};

/**
 * Fluent UI's drop-down list, with the keys of a `PickBox`: typing leaves the lines that match, from the first letter on
 * and across blanks, and marks the best. Whoever goes to a line has chosen it, however they leave the box, unless by Escape. Only Enter
 * opens a form. On a closed list with a choice, Enter takes that and goes on, as in every other box.
 */
export function Dropdown({ ref = null, children, onTaken = goToNextField, ...props }: ListProps) {
  const styles = useStyles();
  const [typed, setTyped] = useState('');
  const finds = (text: string): boolean => linesFor(text, children).some(isChoice);
  const refusal =
    typed && !finds(typed) ? `"${typed.trim()}" isn't in this list. Choose a line, or press Esc.` : undefined;
  const lost = (
    <div key="lost" role="alert" className={styles.lost}>
      {refusal}
    </div>
  );
  const lines = refusal ? [lost, ...linesFor('', children)] : linesFor(typed, children);
  const wentTo = useRef<WentTo>(undefined);
  const onOptionSelect: DropdownProps['onOptionSelect'] = (event, data) => {
    wentTo.current = undefined;
    const choose = (): void => props.onOptionSelect?.(event, data);
    // A line that opens a form has no text.
    if (!data.optionText || !isTaken(event.nativeEvent)) return choose();
    // At once, as the choice may bring up the box to go on to.
    flushSync(choose);
    onTaken();
  };
  const state = useDropdown_unstable({ positioning: BENEATH, ...props, onOptionSelect, children: lines }, ref);
  if (typed && !state.open) setTyped('');
  const search = useSearchByKeys(state, { typed, setTyped, finds, wentTo });

  const leave = (): void => {
    if (!wentTo.current) return;
    const { by, line } = wentTo.current;
    wentTo.current = undefined;
    state.setOpen(by, false);
    // A line that opens a form has no text.
    if (line?.text && !state.selectedOptions.includes(line.value)) state.selectOption(by, line);
  };
  const marked = () => {
    const line = wentTo.current?.line;
    return () => {
      if (refusal && !line) return refusal;
      if (wentTo.current) wentTo.current = { ...wentTo.current, line };
      leave();
      return undefined;
    };
  };
  useEffect(() => (state.hasFocus ? holdFocused(marked) : undefined));
  const handlers: typeof state.button = {
    onBlur: (event) => {
      leave();
      state.button.onBlur?.(event);
    },
    onClick: (event) => {
      wentTo.current = undefined;
      state.button.onClick?.(event);
    },
    onKeyDown: (event) => {
      const { key } = event;
      const isRefused = (key === 'Enter' || key === 'Tab') && refusal && !wentTo.current?.line;
      const isTakenAsItIs = key === 'Enter' && !state.open && !state.multiselect && state.selectedOptions.some(Boolean);
      if (isRefused || (isTakenAsItIs && onTaken() !== false)) event.preventDefault();
      // At once, as the choice may bring up the box that Tab goes to.
      else if (key === 'Tab') leave();
      else search(event);
    },
  };
  const context = useComboboxContextValues(state);
  useDropdownStyles_unstable(state);
  const className = mergeClasses(state.button.className, styles[state.size]);
  const shown = typed ? <ShownChoice>{typed}</ShownChoice> : state.button.children;
  const button = { ...state.button, ...HEARS_TAB, className, ...handlers, children: shown };
  const listbox = state.listbox && {
    ...state.listbox,
    className: mergeClasses(state.listbox.className, styles.list),
    // Fluent's own leads back to the box, which had the focus all the time.
    onClick: undefined,
  };
  return renderDropdown_unstable({ ...state, button, listbox }, context);
}

/** Whether somebody took the line, and didn't just leave the list. A finger goes nowhere: that would open the keyboard. */
const isTaken = (event: Event): boolean =>
  event instanceof KeyboardEvent
    ? event.key === 'Enter'
    : event instanceof PointerEvent && event.pointerType === 'mouse';

type Line = ReturnType<typeof Children.toArray>[number];

const isChoice = (line: Line): boolean => !isValidElement(line) || line.type !== AddOption;

const textOf = (line: Line): string =>
  isValidElement<OptionProps>(line) ? (line.props.text ?? String(line.props.children)) : '';

/** The lines that open a form, and those that match what was typed, best first. */
function linesFor(typed: string, children: ReactNode): Line[] {
  const all = Children.toArray(children);
  if (!typed) return all;
  return [...all.filter((line) => !isChoice(line)), ...bestMatches(all.filter(isChoice), typed, textOf)];
}

interface Search {
  typed: string;
  setTyped: (text: string) => void;
  /** Whether a line matches the text. */
  finds: (text: string) => boolean;
  wentTo: RefObject<WentTo | undefined>;
}

const MOVES = /^(Arrow(Up|Down)|Home|End|Page(Up|Down))$/;

type KeyPress = KeyboardEvent<HTMLButtonElement>;

function useSearchByKeys(state: DropdownState, { typed, setTyped, finds, wentTo }: Search): (event: KeyPress) => void {
  const lastTypedAt = useRef(0);
  const pressInFluent = state.button.onKeyDown;
  const { activeDescendantController: marks, getOptionById } = state;

  /** The text after one more key. A letter that leads nowhere begins a new search after a pause, or if it is repeated. */
  const textWith = (key: string, typedAt: number): string => {
    if (key === 'Backspace') return typed.slice(0, -1);
    const text = typed + key.toLowerCase();
    const mayBeginAnew = typedAt - lastTypedAt.current > SEARCH_PAUSE_MS || text === key.repeat(text.length);
    return mayBeginAnew && !finds(text) ? key.toLowerCase() : text;
  };

  const goTo = (by: KeyPress): void => {
    wentTo.current = { by, line: getOptionById(marks.active() ?? '') };
  };

  /** The key that opens the list already leads to the line beside the chosen one, and never to one that opens a form. */
  const goBeside = (key: 'ArrowDown' | 'ArrowUp'): void => {
    const isLine = (id: string | undefined): boolean => Boolean(id && getOptionById(id)?.text);
    const isChosen = state.selectedOptions.includes(getOptionById(marks.active() ?? '')?.value ?? '');
    const next = key === 'ArrowDown' ? marks.next : marks.prev;
    if (!isChosen) marks.find(isLine);
    else if (isLine(next({ passive: true }))) next();
  };

  return (event) => {
    const { key, timeStamp: typedAt } = event;
    const isTyped = key.length === 1 && !event.ctrlKey && !event.altKey && !event.metaKey;
    if (typed ? isTyped || key === 'Backspace' : isTyped && key !== ' ') {
      const text = textWith(key, typedAt);
      if (key === ' ') event.preventDefault();
      if (text !== typed || !marks.next()) {
        // The lines must be there before one of them can be marked. In Fluent, a blank takes the marked line.
        flushSync(() => {
          if (key !== ' ') pressInFluent?.(event);
          setTyped(text);
        });
        if (!text || !finds(text) || !marks.find((id) => Boolean(getOptionById(id)?.text))) marks.blur();
      }
      goTo(event);
      lastTypedAt.current = typedAt;
      return;
    }
    lastTypedAt.current = 0;
    if (key === 'Escape') wentTo.current = undefined;
    if (!state.open && (key === 'ArrowDown' || key === 'ArrowUp')) {
      flushSync(() => pressInFluent?.(event));
      goBeside(key);
      return goTo(event);
    }
    pressInFluent?.(event);
    if (state.open && MOVES.test(key)) goTo(event);
  };
}
