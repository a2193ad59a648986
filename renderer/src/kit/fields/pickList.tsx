import {
  useEffect,
  useId,
  useMemo,
  useRef,
  useState,
  type FocusEvent,
  type KeyboardEvent,
  type MouseEvent,
  type Ref,
} from 'react';
import { flushSync } from 'react-dom';
import { Portal, makeStyles, mergeClasses, tokens, useMergedRefs, usePositioning } from '@fluentui/react-components';
import { useVirtualizer } from '@tanstack/react-virtual';
import { MARKED } from '../theme/marked';
import { WHOLE_NAME } from '../theme/oneLine';
import { focusOn } from './figureBoxes';
import { holdFocused } from './openList';
import { LINE } from '../theme/card';

/** One line of the list under a box. */
export interface PickOption {
  key: string | number;
  text: string;
  /** Shown small after the text. */
  detail?: string;
  /** Opens a form instead of choosing something. */
  isAction?: boolean;
  /** An action that only tells or asks something, and looks like it. Enter takes no line then, unless `onEnter` does. */
  isNotice?: boolean;
}

export interface PickListProps<Option extends PickOption> {
  /** What was typed, or the name of what was picked. */
  value: string;
  onType: (text: string) => void;
  /**
   * The lines that match a text, or all for an empty one. Enter takes the first, so what was most likely meant comes first.
   * Asked for only while the list shows. The same function as long as it would answer the same.
   */
  options: (typed: string) => readonly Option[];
  /** `isTaken` if it was picked by Enter or a click, and not because somebody went on from the box. */
  onPick: (option: Option, isTaken?: boolean) => void;
  /**
   * Handles Enter, unless the user has gone to a line with the arrow keys, which put its text into the box. Answers whether
   * the text was taken. If not, the list stays.
   */
  onEnter?: () => boolean;
  /** Whether Enter takes the first line. If not, only the arrow keys and a click lead to a line. */
  marksFirst?: boolean;
  onLeave?: () => void;
  /** The line that was picked, while its text stands in the box. The list then shows all lines, and opens on this one. */
  pickedKey?: Option['key'];
  /** For a box that takes only lines of its list: goes on once one was taken. Answers false if it can't. */
  onTaken?: () => boolean | void;
}

/**
 * For a box with a list, which takes the marked line at Tab. Where the list stands elsewhere in the page, Fluent UI's focus
 * manager would move the focus itself, and the box never hear of the key.
 */
const HEARS_TAB = { 'data-tabster': JSON.stringify({ focusable: { ignoreKeydown: { Tab: true } } }) };

const LINE_HEIGHT = 40;
const LIST_PADDING = 4;
/** Long enough for a scanner to finish, so that its codes don't make the list flash up. */
const OPENS_AFTER_MS = 120;
/** Where there are more, a list is as wide as its box. It can't know the widest line. */
const MOST_MEASURED = 50;

const useStyles = makeStyles({
  list: {
    boxSizing: 'border-box',
    zIndex: 1000,
    maxHeight: 'min(328px, 45vh)',
    minWidth: '240px',
    overflowY: 'auto',
    paddingInline: tokens.spacingHorizontalXS,
    outline: LINE,
    borderRadius: tokens.borderRadiusMedium,
    boxShadow: tokens.shadow16,
    backgroundColor: tokens.colorNeutralBackground1,
    color: tokens.colorNeutralForeground1,
    fontSize: tokens.fontSizeBase300,
  },
  // `usePositioning` measures the box.
  measured: {
    minWidth: 'max(160px, var(--fui-match-target-size, 0px))',
    maxWidth: 'min(max(400px, var(--fui-match-target-size, 0px)), 100vw - 16px)',
  },
  lines: { boxSizing: 'border-box' },
  line: {
    boxSizing: 'border-box',
    minHeight: `${LINE_HEIGHT}px`,
    display: 'flex',
    alignItems: 'center',
    gap: tokens.spacingHorizontalS,
    padding: `${tokens.spacingVerticalXS} ${tokens.spacingHorizontalS}`,
    borderRadius: tokens.borderRadiusMedium,
    cursor: 'pointer',
    ':hover': { backgroundColor: tokens.colorNeutralBackground1Hover },
  },
  marked: MARKED,
  text: WHOLE_NAME,
  detail: {
    flexShrink: 0,
    whiteSpace: 'nowrap',
    color: tokens.colorNeutralForeground3,
    fontSize: tokens.fontSizeBase200,
  },
  notice: { color: tokens.colorNeutralForeground2 },
  action: { color: tokens.colorBrandForeground1, fontWeight: tokens.fontWeightSemibold },
});

const firstChoice = (all: readonly PickOption[]): number => all.findIndex(({ isAction }) => !isAction);

/** What is told or asked, else the best match. */
const firstMarked = (all: readonly PickOption[]): number => {
  const notice = all.findIndex(({ isNotice }) => isNotice);
  return notice >= 0 ? notice : Math.max(0, firstChoice(all));
};

/**
 * The list under a box that is filtered by what is typed, and the keys that lead through it. Whoever goes to a line has chosen
 * it, however they leave the box, unless by Escape. Only Enter opens a form.
 */
export function usePickList<Option extends PickOption, Box extends HTMLElement>(
  { value, onType, options, onPick, onEnter, marksFirst = true, onLeave, pickedKey, onTaken }: PickListProps<Option>,
  boxRef: Ref<Box> | undefined,
) {
  /** A search hands over its text, a choice takes nothing but a line of its list, and a name may be in no line. */
  const kind = onEnter ? 'search' : onTaken ? 'choice' : 'name';
  const listId = useId();
  const [open, setOpen] = useState(false);
  const [hasFocus, setHasFocus] = useState(false);
  /** The line that somebody went to, and what was in the box before that. */
  const [chosen, setChosen] = useState<{ line: number; typed: string }>();
  const opening = useRef<ReturnType<typeof setTimeout>>(undefined);
  const box = useRef<Box>(null);
  const { targetRef, containerRef } = usePositioning({
    position: 'below',
    align: 'start',
    matchTargetSize: 'width',
    offset: 2,
    // A list that is wider than its box may reach past either side of it, but covers nothing beside it.
    fallbackPositions: ['below-end', 'above-start', 'above-end'],
  });

  const typed = chosen?.typed ?? value;
  const sought = pickedKey === undefined ? typed.trim() : '';
  const lines = useMemo(() => (open ? options(sought) : []), [open, options, sought]);
  /** The line to mark: the one that was picked, else what is told or asked, else the first. Without a text only a lone one. */
  const toMark = (all: readonly Option[]): number => {
    if (pickedKey !== undefined) return all.findIndex(({ key }) => key === pickedKey);
    const isOnly = kind === 'choice' && all.length === 1;
    return isOnly || (sought && marksFirst) ? firstMarked(all) : -1;
  };
  const active = chosen?.line ?? toMark(lines);
  /** What is typed replaces a choice as a whole. Added to its name, it would name nobody. */
  const replaces = kind === 'choice' || pickedKey !== undefined;

  const close = (): void => {
    clearTimeout(opening.current);
    opening.current = undefined;
    setOpen(false);
    setChosen(undefined);
  };
  useEffect(() => () => clearTimeout(opening.current), []);
  // The text was taken, or a search given up: the arrow keys lead out of the empty box.
  const isEmptied = kind === 'search' && value === '';
  useEffect(() => {
    if (isEmptied) close();
  }, [isEmptied]);

  /** Shows the list for a text that somebody typed, unless `isTaken` says that it was a scanned code. */
  const openSoon = (isTaken: () => boolean): void => {
    setChosen(undefined);
    clearTimeout(opening.current);
    opening.current = setTimeout(() => isTaken() || setOpen(true), OPENS_AFTER_MS);
  };
  /** Goes to the best match for a text at once, or to the next one if it is the same text again. */
  const seek = (text: string): void => {
    const all = options(text.trim());
    const next = text === value && all[active + 1] ? active + 1 : firstMarked(all);
    onType(text);
    setOpen(true);
    setChosen(text ? { line: next, typed: text } : undefined);
  };
  const pick = (option: Option | undefined, isTaken = false): void => {
    // The question stays until somebody goes to an answer.
    if (option?.isNotice && kind !== 'search') return setOpen(true);
    // At once, since the choice may lead to another box. Leaving this one would take the line a second time.
    flushSync(close);
    if (!option) return onLeave?.();
    // At once, since the next key may follow at any moment. It replaces the name, or the figure that the choice led to.
    flushSync(() => onPick(option, isTaken));
    const { activeElement } = document;
    if (activeElement === box.current && activeElement instanceof HTMLInputElement) activeElement.select();
    else if (activeElement instanceof HTMLElement) focusOn(activeElement);
  };
  const take = (option: Option | undefined): void => {
    pick(option, true);
    if (option ? !option.isAction : !value.trim()) onTaken?.();
  };
  const move = (by: number): void => {
    setOpen(true);
    if (!open && !sought && !replaces) return;
    const all = open ? lines : options(sought);
    const from = open ? active : toMark(all);
    // From the marked line, or the chosen one. A list that is about to show marks a line already, as a quick typist knows.
    const isBeside = open || opening.current !== undefined || (!sought && from >= 0);
    const beside = Math.min(all.length - 1, Math.max(0, isBeside ? from + by : firstChoice(all)));
    // Who presses an arrow key and Enter after typing, or on a closed list, means a line that matches, and no form.
    const isForChoice = !chosen && (sought ? by > 0 : !open);
    const next = isForChoice && from >= 0 && all[beside]?.isAction ? from : beside;
    const line = all[next];
    if (!line) return;
    setChosen({ line: next, typed });
    if (kind !== 'search') return;
    flushSync(() => onType(line.isAction ? typed : line.text));
    // Nobody typed this name, so what is typed next replaces it.
    if (box.current instanceof HTMLInputElement) box.current.select();
  };
  /** The line that somebody went to. A form is only opened by Enter, and where that is handled, the text stands in the box. */
  const wentTo = chosen && kind !== 'search' ? lines[active] : undefined;
  const meant = wentTo?.isAction ? undefined : wentTo;
  /** Why a choice can't be left. */
  const refusal = kind === 'choice' && wentTo?.isNotice ? wentTo.text : undefined;
  useEffect(() => {
    if (!hasFocus) return;
    return holdFocused(() => () => {
      if (meant) pick(meant);
      else if (!refusal) flushSync(close);
      return refusal;
    });
  });
  const escape = (): void => {
    if (typed !== value) onType(typed);
    close();
  };

  /** The marked line, which a quick typist takes before the list shows. */
  const marked = (): Option | undefined => {
    const all = open ? lines : options(sought);
    return all[open ? active : toMark(all)];
  };
  const enter = (): void => {
    if (!onEnter || chosen) take(marked());
    else if (onEnter()) close();
  };

  /** Takes what Enter takes, but opens no form. */
  const leaveByTab = (event: KeyboardEvent<Box>): void => {
    if (refusal) return event.preventDefault();
    if (kind === 'search' && value.trim() && !event.shiftKey && !(chosen && lines[active]?.isAction)) {
      event.preventDefault();
      return enter();
    }
    const line = meant ?? (kind === 'name' && sought && !event.shiftKey ? marked() : undefined);
    if (!line || line.isAction) return;
    pick(line);
    // Some choices lead to a box of their own.
    if (document.activeElement !== event.currentTarget) event.preventDefault();
  };

  const press = (event: KeyboardEvent<Box>): void => {
    if (event.nativeEvent.isComposing) return;
    if (event.key === 'Tab') return leaveByTab(event);
    const act = {
      ArrowDown: () => move(1),
      ArrowUp: () => move(-1),
      PageDown: () => open && move(8),
      PageUp: () => open && move(-8),
      Escape: open ? escape : undefined,
      Enter: enter,
    }[event.key];
    if (!act) return;
    event.preventDefault();
    // Whatever holds the box goes on from there if there is nothing to take.
    const isPassedOn = event.key === 'Enter' && kind !== 'search' && !chosen && !value.trim();
    if (!isPassedOn) event.stopPropagation();
    act();
  };

  const isMeasured = kind === 'choice' && lines.length <= MOST_MEASURED;
  return {
    open,
    replaces,
    targetRef,
    show: () => setOpen(true),
    close,
    openSoon,
    seek,
    move,
    enter,
    box: {
      ...HEARS_TAB,
      ref: useMergedRefs(box, boxRef),
      role: 'combobox',
      'aria-expanded': lines.length > 0,
      'aria-controls': open ? listId : undefined,
      'aria-activedescendant': open && active >= 0 ? `${listId}-${active}` : undefined,
      onKeyDown: press,
      onFocus: (_: FocusEvent<Box>) => setHasFocus(true),
      onBlur: () => {
        setHasFocus(false);
        close();
        if (meant) onPick(meant);
        else onLeave?.();
      },
    },
    list: open && lines.length > 0 && (
      <Portal>
        <Lines
          ref={containerRef}
          id={listId}
          lines={lines}
          active={active}
          isMeasured={isMeasured}
          // A finger goes nowhere: that would open the keyboard.
          onPick={(line, { nativeEvent: by }) =>
            by instanceof PointerEvent && by.pointerType === 'mouse' ? take(line) : pick(line)
          }
        />
      </Portal>
    ),
  };
}

interface LinesProps<Option extends PickOption> {
  ref: Ref<HTMLDivElement>;
  id: string;
  lines: readonly Option[];
  active: number;
  /** As wide as its widest line. */
  isMeasured: boolean;
  onPick: (option: Option, event: MouseEvent) => void;
}

/** Only the lines in view are drawn, so that ten thousand items open as quickly as ten. */
function Lines<Option extends PickOption>({ ref, id, lines, active, isMeasured, onPick }: LinesProps<Option>) {
  const styles = useStyles();
  const list = useRef<HTMLDivElement>(null);
  const drawn = useVirtualizer({
    count: lines.length,
    getScrollElement: () => list.current,
    estimateSize: () => LINE_HEIGHT,
    overscan: isMeasured ? MOST_MEASURED : 6,
    paddingStart: LIST_PADDING,
    paddingEnd: LIST_PADDING,
    scrollPaddingStart: LIST_PADDING,
    scrollPaddingEnd: LIST_PADDING,
  });
  useEffect(() => {
    if (active >= 0) drawn.scrollToIndex(active);
  }, [active, drawn]);
  const shown = drawn.getVirtualItems();
  return (
    // The box keeps the focus while a line is pressed.
    <div
      ref={useMergedRefs(list, ref)}
      id={id}
      role="listbox"
      className={mergeClasses(styles.list, isMeasured && styles.measured)}
      style={isMeasured ? { width: 'max-content' } : undefined}
      onMouseDown={(event) => event.preventDefault()}
    >
      <div
        className={styles.lines}
        style={{ height: drawn.getTotalSize(), paddingTop: shown[0]?.start }}
        role="presentation"
      >
        {shown.map(({ index }) => {
          const line = lines[index];
          return (
            line && (
              <div
                key={line.key}
                ref={drawn.measureElement}
                data-index={index}
                id={`${id}-${index}`}
                role="option"
                aria-selected={index === active}
                aria-setsize={lines.length}
                aria-posinset={index + 1}
                className={mergeClasses(
                  styles.line,
                  line.isAction && (line.isNotice ? styles.notice : styles.action),
                  index === active && styles.marked,
                )}
                onClick={(event) => onPick(line, event)}
              >
                <span className={styles.text}>{line.text}</span>
                {line.detail && <bdi className={styles.detail}>{line.detail}</bdi>}
              </div>
            )
          );
        })}
      </div>
    </div>
  );
}
