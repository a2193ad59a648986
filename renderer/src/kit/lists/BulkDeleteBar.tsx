import { useRef, useState } from 'react';
import { Button, Field, ProgressBar, makeStyles, mergeClasses, tokens } from '@fluentui/react-components';
import { DeleteRegular, DismissRegular } from '@fluentui/react-icons';
import { counted } from '#shared/rules/counted';
import { useDangerStyle } from '../dialogs/ActionFrame';
import { ConfirmDialog } from '../dialogs/ConfirmDialog';
import { attempt, type ActionOutcome } from '../dialogs/runAction';
import { SELECTION_WIDTH } from '../grid/columnWidths';
import { idsOf, type GridRows, type RowId } from '../grid/gridModel';
import { ROW_HEIGHT } from '../grid/GridTable';
import { showWhole } from '../fields/showWhole';
import { notify, type ToastMessage } from '../toasts/notify';
import { useResponsiveLayout } from '../window/layout';
import { ONE_LINE } from '../theme/oneLine';
import { inLongRun } from './longRun';

interface BulkDeleteBarProps {
  selectedIds: readonly RowId[];
  /** The rows that the list shows now. Ticks that a search hides, or that were set in another list, delete nothing. */
  rows: GridRows;
  /** One record in the singular: "item". */
  entityLabel: string;
  /** Deletes one record. Throw, or answer `false`, when it stays. */
  onConfirm: (id: RowId) => ActionOutcome | Promise<ActionOutcome>;
  onClear: () => void;
}

/** A short run is over before there is anything to say. */
const PROGRESS_MS = 300;

const useStyles = makeStyles({
  bar: {
    display: 'flex',
    alignItems: 'center',
    gap: `${tokens.spacingVerticalXS} ${tokens.spacingHorizontalM}`,
    backgroundColor: tokens.colorBrandBackground2,
    color: tokens.colorBrandForeground2,
  },
  // Over the headings and beside the box that ticks all rows. If the bar took room of its own, the rows would move, and
  // the next click would tick the wrong one.
  place: {
    position: 'relative',
    zIndex: 2,
    flexShrink: 0,
    height: 0,
    marginBottom: 'calc(-1 * var(--page-gap, 0px))',
  },
  overHeadings: {
    position: 'absolute',
    top: '1px',
    insetInline: `${SELECTION_WIDTH + 1}px 1px`,
    // The line under the headings stays in sight.
    height: `${ROW_HEIGHT - 1}px`,
    paddingInline: tokens.spacingHorizontalS,
    borderStartEndRadius: tokens.borderRadiusXLarge,
  },
  // A phone's cards have no headings.
  overCards: {
    flexWrap: 'wrap',
    flexShrink: 0,
    marginBottom: `calc(${tokens.spacingVerticalS} - var(--page-gap, 0px))`,
    padding: `${tokens.spacingVerticalSNudge} ${tokens.spacingHorizontalM}`,
    borderRadius: tokens.borderRadiusXLarge,
  },
  count: {
    flex: '1 1 auto',
    ...ONE_LINE,
    fontWeight: tokens.fontWeightSemibold,
  },
  progress: { width: '300px', maxWidth: '100%' },
  tools: { display: 'flex', flexShrink: 0, gap: tokens.spacingHorizontalS, marginInlineStart: 'auto' },
});

/** The bar directly before a grid with ticked rows: how many there are, and the way to delete them all. */
export function BulkDeleteBar({ selectedIds, rows, entityLabel, onConfirm, onClear }: BulkDeleteBarProps) {
  const styles = useStyles();
  const danger = useDangerStyle();
  const isPhone = useResponsiveLayout().layout === 'phone';
  const [asking, setAsking] = useState(false);
  // While records are being deleted, their rows leave the list one by one. The bar still counts all of them.
  const [running, setRunning] = useState<{ ids: readonly RowId[]; through?: number }>();
  const isStopped = useRef(false);
  const busy = running !== undefined;
  const ids = running?.ids ?? stillListed(selectedIds, rows);
  if (ids.length === 0) {
    if (asking) setAsking(false);
    return null;
  }

  const howMany = counted(ids.length, entityLabel);
  const deleteAll = async (): Promise<void> => {
    setRunning({ ids });
    isStopped.current = false;
    let shownAt = Date.now();
    const goesOn = (through: number): boolean => {
      if (Date.now() - shownAt > PROGRESS_MS) {
        shownAt = Date.now();
        setRunning({ ids, through });
      }
      return !isStopped.current;
    };
    try {
      notify(await inLongRun(() => deleteEach(ids, entityLabel, onConfirm, goesOn)));
    } finally {
      setRunning(undefined);
      onClear();
    }
  };

  const bar = (
    <div className={mergeClasses(styles.bar, isPhone ? styles.overCards : styles.overHeadings)}>
      <span className={styles.count} onPointerEnter={showWhole}>
        {howMany} selected
      </span>
      <div className={styles.tools}>
        <Button appearance="subtle" size="small" icon={<DismissRegular />} disabled={busy} onClick={onClear}>
          Clear
        </Button>
        <Button
          appearance="primary"
          size="small"
          className={busy ? undefined : danger}
          icon={<DeleteRegular />}
          disabled={busy}
          onClick={() => setAsking(true)}
        >
          Delete selected
        </Button>
      </div>
      <ConfirmDialog
        open={asking}
        onOpenChange={setAsking}
        icon="trash"
        title={`Delete ${howMany}?`}
        message={
          running?.through === undefined ? (
            'This cannot be undone.'
          ) : (
            <Field className={styles.progress} label={`${running.through} of ${ids.length} done`}>
              <ProgressBar thickness="large" value={running.through} max={ids.length} />
            </Field>
          )
        }
        onConfirm={deleteAll}
        onStop={() => (isStopped.current = true)}
      />
    </div>
  );
  return isPhone ? bar : <div className={styles.place}>{bar}</div>;
}

function stillListed(ids: readonly RowId[], rows: GridRows): readonly RowId[] {
  if (ids.length === 0) return ids;
  const listed = new Set(idsOf(rows));
  return ids.filter((id) => listed.has(id));
}

/** Deletes one record after the other while `goesOn`, and tells how many went, how many stayed, and why. */
async function deleteEach(
  ids: readonly RowId[],
  noun: string,
  remove: BulkDeleteBarProps['onConfirm'],
  goesOn: (through: number) => boolean,
): Promise<ToastMessage> {
  let gone = 0;
  const reasons = new Set<string>();
  for (const [place, id] of ids.entries()) {
    if (!goesOn(place)) {
      reasons.add('You stopped it.');
      break;
    }
    const { done, reason } = await attempt(() => remove(id));
    if (done) gone++;
    else if (reason) reasons.add(reason);
  }
  const stayed = ids.length - gone;
  if (stayed === 0) return { title: `${counted(gone, noun)} deleted` };
  return {
    title: `${counted(gone, noun)} deleted, ${stayed} not deleted`,
    body: [...reasons].join(' '),
    intent: gone === 0 ? 'error' : 'warning',
  };
}
