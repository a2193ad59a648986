import { focusOn } from './figureBoxes';
import { useEffect, useId, useMemo, useRef, useState, type KeyboardEvent, type ReactElement, type Ref } from 'react';
import { flushSync } from 'react-dom';
import {
  Input,
  Portal,
  makeStyles,
  mergeClasses,
  tokens,
  useMergedRefs,
  usePositioning,
} from '@fluentui/react-components';
import { ChevronDownRegular } from '@fluentui/react-icons';
import { useVirtualizer } from '@tanstack/react-virtual';
import { MARKED } from '../theme/marked';
import { ONE_LINE } from '../theme/oneLine';
import { goToNextField } from './goOn';
import { HEARS_TAB } from './hearsTab';
import { holdFocused } from './openList';

/** One line of a `PickBox` list. */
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

interface PickBoxProps<Option extends PickOption> {
  value: string;
  onType: (text: string) => void;
  /**
   * The lines that match a text, or all for an empty one. Enter takes the first, so what was most likely meant comes first.
   * Asked for only while the list shows. The same function as long as it would answer the same.
   */
  options: (typed: string) => readonly Option[];
  onPick: (option: Option) => void;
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
  /** Looks like the drop-down lists of a dialog. */
  asDropdown?: boolean;
  'aria-label'?: string;
  'aria-invalid'?: boolean;
  id?: string;
  placeholder?: string;
  /** Large, unless it says otherwise. */
  size?: 'medium' | 'large';
  contentAfter?: ReactElement;
  className?: string;
  inputRef?: Ref<HTMLInputElement>;
}

const LINE_HEIGHT = 40;
const LIST_PADDING = 4;
/** Long enough for a scanner to finish, so that its codes don't make the list flash up. */
const OPENS_AFTER_MS = 120;

const useStyles = makeStyles({
  box: { width: '100%', minWidth: 0 },
  chevron: { cursor: 'pointer' },
  list: {
    boxSizing: 'border-box',
    zIndex: 1000,
    maxHeight: 'min(328px, 45vh)',
    minWidth: '240px',
    overflowY: 'auto',
    paddingInline: tokens.spacingHorizontalXS,
    outline: `${tokens.strokeWidthThin} solid ${tokens.colorNeutralStroke2}`,
    borderRadius: tokens.borderRadiusMedium,
    boxShadow: tokens.shadow16,
    backgroundColor: tokens.colorNeutralBackground1,
    color: tokens.colorNeutralForeground1,
    fontSize: tokens.fontSizeBase300,
  },
  lines: { position: 'relative' },
  line: {
    position: 'absolute',
    insetInline: 0,
    boxSizing: 'border-box',
    height: `${LINE_HEIGHT}px`,
    display: 'flex',
    alignItems: 'center',
    gap: tokens.spacingHorizontalS,
    paddingInline: tokens.spacingHorizontalS,
    borderRadius: tokens.borderRadiusMedium,
    whiteSpace: 'nowrap',
    cursor: 'pointer',
    ':hover': { backgroundColor: tokens.colorNeutralBackground1Hover },
  },
  marked: MARKED,
  text: ONE_LINE,
  detail: { flexShrink: 0, color: tokens.colorNeutralForeground3, fontSize: tokens.fontSizeBase200 },
  notice: { color: tokens.colorNeutralForeground2 },
  action: { color: tokens.colorBrandForeground1, fontWeight: tokens.fontWeightSemibold },
});

/**
 * A text box with a list to pick from. Any text is allowed; the list holds what matches it, and Enter takes the marked
 * line. Only the lines in view are drawn, so that ten thousand items open as quickly as ten.
 */
export function PickBox<Option extends PickOption>(props: PickBoxProps<Option>) {
  const { value, onType, options, onPick, onEnter, marksFirst = true, onLeave, pickedKey, ...look } = props;
  const { asDropdown = false, contentAfter, className, inputRef, ...field } = look;
  const styles = useStyles();
  const listId = useId();
  const [open, setOpen] = useState(false);
  /** The line that the arrows went to, and what was in the box before them. */
  const [chosen, setChosen] = useState<{ line: number; typed: string }>();
  const opening = useRef<ReturnType<typeof setTimeout>>(undefined);
  const input = useRef<HTMLInputElement>(null);
  const { targetRef, containerRef } = usePositioning({
    position: 'below',
    align: 'start',
    matchTargetSize: 'width',
    offset: 2,
    autoSize: 'width',
  });

  const typed = chosen?.typed ?? value;
  const sought = pickedKey === undefined ? typed.trim() : '';
  const lines = useMemo(() => (open ? options(sought) : []), [open, options, sought]);
  /** The line to mark: the one that was picked, else what is told or asked, else the first. */
  const toMark = (all: readonly Option[]): number => {
    if (pickedKey !== undefined) return all.findIndex(({ key }) => key === pickedKey);
    if (!sought || !marksFirst) return -1;
    const notice = all.findIndex(({ isNotice }) => isNotice);
    return Math.max(0, notice);
  };
  const active = chosen?.line ?? toMark(lines);
  /** What is typed replaces a choice as a whole. Added to its name, it would name nobody. */
  const replaces = asDropdown || pickedKey !== undefined;

  const close = (): void => {
    clearTimeout(opening.current);
    opening.current = undefined;
    setOpen(false);
    setChosen(undefined);
  };
  useEffect(() => () => clearTimeout(opening.current), []);
  // The text was taken, or a search given up: the arrow keys lead out of the empty box.
  const isEmptied = onEnter !== undefined && value === '';
  useEffect(() => {
    if (isEmptied) close();
  }, [isEmptied]);

  const type = (text: string, byHand: boolean): void => {
    onType(text);
    // The page removes what a scanner typed into the box, and that is no reason to show the list.
    if (!byHand) return close();
    setChosen(undefined);
    clearTimeout(opening.current);
    // Unless the bill has taken the text out again: it was a scanned code.
    opening.current = setTimeout(() => input.current?.value === text && setOpen(true), OPENS_AFTER_MS);
  };
  const pick = (option: Option | undefined): void => {
    // The question stays until somebody goes to an answer.
    if (option?.isNotice && !onEnter) return setOpen(true);
    // At once, since the choice may lead to another box. Leaving this one would take the line a second time.
    flushSync(close);
    if (!option) return onLeave?.();
    // At once, since the next key may follow at any moment. It replaces the name, or the figure that the choice led to.
    flushSync(() => onPick(option));
    const { activeElement: box } = document;
    if (box === input.current) input.current?.select();
    else if (box instanceof HTMLElement) focusOn(box);
  };
  const move = (by: number): void => {
    setOpen(true);
    if (!open && !sought && !replaces) return;
    const all = open ? lines : options(sought);
    const from = open ? active : toMark(all);
    // From the marked line, or the chosen one. A list that is about to show marks a line already, as a quick typist knows.
    const isBeside = open || opening.current !== undefined || (!sought && from >= 0);
    const best = all.findIndex(({ isAction }) => !isAction);
    const beside = Math.min(all.length - 1, Math.max(0, isBeside ? from + by : best));
    // Who presses the arrow key down and Enter after typing means a line that matches, and no form.
    const next = by > 0 && !chosen && (sought || !open) && from >= 0 && all[beside]?.isAction ? from : beside;
    const line = all[next];
    if (!line) return;
    setChosen({ line: next, typed });
    if (!onEnter) return;
    flushSync(() => onType(line.isAction ? typed : line.text));
    // Nobody typed this name, so what is typed next replaces it.
    input.current?.select();
  };
  /** The line that the arrows went to. A form is only opened by Enter, and where that is handled, the text stands in the box. */
  const wentTo = chosen && !onEnter ? lines[active] : undefined;
  const meant = wentTo?.isAction ? undefined : wentTo;
  useEffect(() => (meant ? holdFocused(() => () => void pick(meant)) : undefined));
  const escape = (): void => {
    if (typed !== value) onType(typed);
    close();
  };

  const take = (option: Option | undefined): void => {
    pick(option);
    if (asDropdown && (option || !value.trim())) goToNextField();
  };
  const enter = (): void => {
    if (onEnter && !chosen) {
      if (onEnter()) close();
    } else {
      // A quick typist presses Enter before the list shows.
      const all = open ? lines : options(sought);
      take(all[open ? active : toMark(all)]);
    }
  };

  /** Where Enter is handled, a text isn't left behind: Tab is Enter then. */
  const leaveByTab = (event: KeyboardEvent<HTMLInputElement>): void => {
    const line = chosen && lines[active];
    if (onEnter && value.trim() && !event.shiftKey && !line?.isAction) {
      event.preventDefault();
      return enter();
    }
    if (!meant) return;
    pick(meant);
    // Some choices lead to a box of their own.
    if (document.activeElement !== event.currentTarget) event.preventDefault();
  };

  const press = (event: KeyboardEvent<HTMLInputElement>): void => {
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
    const isPassedOn = event.key === 'Enter' && !onEnter && !chosen && !value.trim();
    if (!isPassedOn) event.stopPropagation();
    act();
  };

  const chevron = (
    <ChevronDownRegular
      className={styles.chevron}
      // The box keeps the focus, and with it its list.
      onMouseDown={(event) => event.preventDefault()}
      onClick={() => {
        if (open) return close();
        focusOn(input.current);
        input.current?.click();
      }}
    />
  );

  return (
    <>
      <Input
        size={asDropdown ? 'medium' : 'large'}
        {...field}
        {...HEARS_TAB}
        className={mergeClasses(styles.box, className)}
        root={{ ref: targetRef }}
        ref={useMergedRefs(input, inputRef)}
        role="combobox"
        autoComplete="off"
        aria-autocomplete="list"
        aria-expanded={lines.length > 0}
        aria-controls={open ? listId : undefined}
        aria-activedescendant={open && active >= 0 ? `${listId}-${active}` : undefined}
        value={value}
        contentAfter={asDropdown ? chevron : contentAfter}
        onFocus={(event) => replaces && event.target.select()}
        onChange={(event, data) => type(data.value, event.nativeEvent.isTrusted)}
        onMouseDown={(event) => {
          if (!replaces || open) return;
          // The browser would put the caret into the text, where typing adds to it.
          event.preventDefault();
          focusOn(event.currentTarget);
          event.currentTarget.select();
        }}
        onClick={() => setOpen(true)}
        onKeyDown={press}
        // What is wrong with the text is said where the list would be. Enter still picks what was typed.
        onInvalid={close}
        onBlur={() => {
          close();
          if (meant) onPick(meant);
          else onLeave?.();
        }}
      />
      {open && lines.length > 0 && (
        <Portal>
          <Lines ref={containerRef} id={listId} lines={lines} active={active} onPick={pick} />
        </Portal>
      )}
    </>
  );
}

interface LinesProps<Option extends PickOption> {
  ref: Ref<HTMLDivElement>;
  id: string;
  lines: readonly Option[];
  active: number;
  onPick: (option: Option) => void;
}

function Lines<Option extends PickOption>({ ref, id, lines, active, onPick }: LinesProps<Option>) {
  const styles = useStyles();
  const list = useRef<HTMLDivElement>(null);
  const drawn = useVirtualizer({
    count: lines.length,
    getScrollElement: () => list.current,
    estimateSize: () => LINE_HEIGHT,
    overscan: 6,
    paddingStart: LIST_PADDING,
    paddingEnd: LIST_PADDING,
    scrollPaddingStart: LIST_PADDING,
    scrollPaddingEnd: LIST_PADDING,
  });
  useEffect(() => {
    if (active >= 0) drawn.scrollToIndex(active);
  }, [active, drawn]);
  return (
    // The box keeps the focus while a line is pressed.
    <div
      ref={useMergedRefs(list, ref)}
      id={id}
      role="listbox"
      className={styles.list}
      onMouseDown={(event) => event.preventDefault()}
    >
      <div className={styles.lines} style={{ height: drawn.getTotalSize() }} role="presentation">
        {drawn.getVirtualItems().map(({ index, start }) => {
          const line = lines[index];
          return (
            line && (
              <div
                key={line.key}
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
                style={{ top: start }}
                onClick={() => onPick(line)}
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
