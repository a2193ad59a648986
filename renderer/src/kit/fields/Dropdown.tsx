import { useRef, type KeyboardEvent, type Ref } from 'react';
import { flushSync } from 'react-dom';
import {
  makeStyles,
  mergeClasses,
  renderDropdown_unstable,
  useComboboxContextValues,
  useDropdownStyles_unstable,
  useDropdown_unstable,
  type DropdownProps,
  type DropdownState,
} from '@fluentui/react-components';
import { HEARS_TAB } from './hearsTab';

/** After a longer pause, the next letter begins a new search. */
const SEARCH_PAUSE_MS = 1000;

/** As high as an `Input` of the same size at every text size. Fluent's own grows with the text, and an input doesn't. */
const useStyles = makeStyles({
  small: { paddingTop: 0, paddingBottom: 0, minHeight: '22px' },
  medium: { paddingTop: 0, paddingBottom: 0, minHeight: '30px' },
  large: { paddingTop: 0, paddingBottom: 0, minHeight: '38px' },
  // Without a limit, a long list leaves its box and takes the window's whole height.
  list: { maxHeight: 'min(328px, 45vh)' },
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
 * Fluent UI's drop-down list, with the keys of a `PickBox`: typing marks the line that matches best, from the first
 * letter on and across blanks, and the first arrow key after it stays there. Fluent's own goes on to the line beneath,
 * so that Enter takes the neighbour.
 */
export function Dropdown({ ref = null, ...props }: DropdownProps & { ref?: Ref<HTMLButtonElement> }) {
  const styles = useStyles();
  const state = useDropdown_unstable({ positioning: BENEATH, ...props }, ref);
  const press = useSearchByKeys(state);
  const context = useComboboxContextValues(state);
  useDropdownStyles_unstable(state);
  const className = mergeClasses(state.button.className, styles[state.size]);
  const button = { ...state.button, ...HEARS_TAB, className, onKeyDown: press };
  const listbox = state.listbox && {
    ...state.listbox,
    className: mergeClasses(state.listbox.className, styles.list),
  };
  return renderDropdown_unstable({ ...state, button, listbox }, context);
}

type KeyPress = KeyboardEvent<HTMLButtonElement>;

function useSearchByKeys(state: DropdownState): (event: KeyPress) => void {
  const search = useRef({ text: '', typedAt: 0, isOnMatch: false });
  const pressInFluent = state.button.onKeyDown;

  return (event) => {
    const { text, typedAt, isOnMatch } = search.current;
    const isGoingOn = state.open && text !== '' && event.timeStamp - typedAt < SEARCH_PAUSE_MS;
    const isTyped = event.key.length === 1 && !event.ctrlKey && !event.altKey && !event.metaKey;
    if (isTyped && (event.key !== ' ' || isGoingOn)) {
      const sought = (isGoingOn ? text : '') + event.key.toLowerCase();
      // The list must be open before a line of it can be marked. A blank would take the marked line.
      if (event.key === ' ') event.preventDefault();
      else flushSync(() => pressInFluent?.(event));
      search.current = { text: sought, typedAt: event.timeStamp, isOnMatch: markBest(state, sought) };
      return;
    }
    search.current = { text: '', typedAt, isOnMatch: false };
    const isArrow = event.key === 'ArrowDown' || event.key === 'ArrowUp';
    if (state.open && isOnMatch && isArrow && !event.altKey) event.preventDefault();
    else pressInFluent?.(event);
  };
}

/** From the best match to the least. */
const MATCHES: ((text: string, sought: string) => boolean)[] = [
  (text, sought) => text === sought,
  (text, sought) => text.startsWith(sought),
  (text, sought) => text.includes(sought),
];

/** Marks the line that matches best, or none, and tells whether there is one. */
function markBest(state: DropdownState, sought: string): boolean {
  const { activeDescendantController: lines, getOptionById, open: wasOpen } = state;
  const textOf = (id = ''): string => getOptionById(id)?.text.toLowerCase() ?? '';
  const [letter = ''] = sought;
  const isRepeated = sought === letter.repeat(sought.length);
  const begins = (id: string): boolean => textOf(id).startsWith(letter);
  const markNext = (): boolean => {
    const startFrom = lines.next({ passive: true });
    return (lines.find(begins, { startFrom }) ?? lines.find(begins)) !== undefined;
  };

  // A letter that is pressed again goes on to the next line that begins with it.
  if (sought === letter && wasOpen && begins(lines.active() ?? '') && markNext()) return true;
  if (MATCHES.some((matches) => lines.find((id) => matches(textOf(id), sought)) !== undefined)) return true;
  if (isRepeated && markNext()) return true;
  lines.blur();
  return false;
}
