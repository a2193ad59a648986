import { makeStyles, mergeClasses, tokens } from '@fluentui/react-components';
import { DocumentRegular, FolderRegular } from '@fluentui/react-icons';
import { useEffectEvent, useLayoutEffect, useRef, type KeyboardEvent } from 'react';
import { comparable } from '#basics/comparable';
import type { FolderListing } from '#bridge/channels';
import { BARE_BUTTON, MARKED, WHOLE_NAME, formatDateTime, placeOf, useRows } from '#kit';
import { writesText } from '#shared/shortcuts/accelerator';

export type Entry = FolderListing['entries'][number];

interface FileListProps {
  entries: readonly Entry[];
  /** The path of the entry that has the keyboard first. Without it, that is the first one. */
  startsAt: string;
  chosen: readonly string[];
  /** Somebody has come to an entry by the keyboard or the mouse. */
  onReach: (entry: Entry) => void;
  onClick: (entry: Entry) => void;
  /** By Enter or a double click. */
  onTake: (entry: Entry) => void;
}

const ROW_HEIGHT = 32;

const useStyles = makeStyles({
  rows: { position: 'relative' },
  row: {
    ...BARE_BUTTON,
    position: 'absolute',
    top: 0,
    display: 'flex',
    gap: tokens.spacingHorizontalS,
    alignItems: 'center',
    boxSizing: 'border-box',
    width: '100%',
    minHeight: `${ROW_HEIGHT}px`,
    padding: `${tokens.spacingVerticalXS} ${tokens.spacingHorizontalM}`,
    textAlign: 'start',
    cursor: 'pointer',
    ':hover': { backgroundColor: tokens.colorNeutralBackground1Hover },
    ':focus': MARKED,
    ':focus-visible': { outline: `2px solid ${tokens.colorStrokeFocus2}`, outlineOffset: '-2px' },
  },
  chosen: MARKED,
  icon: { flexShrink: 0 },
  name: { ...WHOLE_NAME, flexGrow: 1 },
  date: { flexShrink: 0, color: tokens.colorNeutralForeground3, fontSize: tokens.fontSizeBase200 },
});

/** What a folder holds. It takes the keyboard as it shows. */
export function FileList({ entries, startsAt, chosen, onReach, onClick, onTake }: FileListProps) {
  const styles = useStyles();
  const scroller = useRef<HTMLDivElement>(null);
  const { virtualizer, active, setActive, goTo, step } = useRows(scroller, entries.length, ROW_HEIGHT);
  const start = useEffectEvent(() =>
    goTo(
      Math.max(
        0,
        entries.findIndex(({ path }) => path === startsAt),
      ),
    ),
  );
  // A dialog itself first focuses its close button.
  useLayoutEffect(() => queueMicrotask(start), []);

  const keyDown = (event: KeyboardEvent<HTMLElement>): void => {
    if (!(event.target instanceof HTMLElement)) return;
    const here = placeOf(event.target);
    const entry = entries[here];
    const found = findByLetters(event, entries, here);
    if (found !== undefined) goTo(found);
    else if (event.key === 'Enter' && entry) onTake(entry);
    else if (!step(event.key, here)) return;
    event.preventDefault();
  };

  return (
    <div ref={scroller} style={{ height: '100%', overflowY: 'auto' }}>
      <div
        className={styles.rows}
        style={{ height: virtualizer.getTotalSize() }}
        role="listbox"
        aria-label="Files and folders"
        onKeyDown={keyDown}
      >
        {virtualizer.getVirtualItems().map(({ index, start: top }) => {
          const entry = entries[index];
          if (!entry) return undefined;
          const { path, name, isFolder, changedAt } = entry;
          const isChosen = chosen.includes(path);
          return (
            <button
              key={path}
              ref={(row) => virtualizer.measureElement(row)}
              type="button"
              role="option"
              aria-selected={isChosen}
              data-index={index}
              tabIndex={index === active ? 0 : -1}
              className={mergeClasses(styles.row, isChosen && styles.chosen)}
              style={{ transform: `translateY(${top}px)` }}
              onFocus={() => {
                setActive(index);
                onReach(entry);
              }}
              // The second click of a double click on a folder meets what that holds.
              onClick={({ detail }) => detail < 2 && onClick(entry)}
              onDoubleClick={() => isChosen && onTake(entry)}
            >
              {isFolder ? <FolderRegular className={styles.icon} /> : <DocumentRegular className={styles.icon} />}
              <span className={styles.name}>{name}</span>
              {!isFolder && <span className={styles.date}>{formatDateTime(new Date(changedAt).toISOString())}</span>}
            </button>
          );
        })}
      </div>
    </div>
  );
}

/** After a longer pause, in milliseconds, a letter begins another name. */
const LONGEST_PAUSE = 1000;

let typed: { entries?: readonly Entry[]; letters: string; at: number } = { letters: '', at: 0 };

/**
 * Where letters lead, as in the lists of every system: to the next name that begins with them. One that is pressed again leads on to the
 * name after that.
 */
function findByLetters(event: KeyboardEvent, entries: readonly Entry[], here: number): number | undefined {
  const { key, timeStamp: at } = event;
  const before = typed.entries === entries && at - typed.at < LONGEST_PAUSE ? typed.letters : '';
  // Where no name has begun, a space chooses a file.
  if (!writesText(event) || (key === ' ' && !before)) return undefined;
  const letter = comparable(key);
  typed = { entries, letters: before + letter, at };
  const isAgain = typed.letters === letter.repeat(typed.letters.length);
  const sought = isAgain ? letter : typed.letters;
  const places = entries.flatMap(({ name }, place) => (comparable(name).startsWith(sought) ? [place] : []));
  return places.find((place) => (isAgain ? place > here : place >= here)) ?? places[0] ?? here;
}
