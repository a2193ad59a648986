/*
 * Turns an import plan into a notice that sums up its counts and moved totals, then the caller's
 * children, then a scrolling list of the records. The records are sorted once for each plan and
 * drawn through a virtualizer, so a long import puts only the rows near the visible part into the
 * page. Each row is placed by its offset inside a list that is as tall as all rows together. The
 * plan itself is only read.
 */
import { useMemo, useRef, type ReactNode } from 'react';
import { makeStyles, tokens } from '@fluentui/react-components';
import { useVirtualizer } from '@tanstack/react-virtual';
import { formatNum, formatRs } from '#data/books';
import { LINE, NoticeBar } from '#kit';
import { Caption } from '#kit/page/cards';
import { counted } from '#shared/rules/counted';
import type { ImportExportDomain, Moves, Planned } from '../exchange/domain';
import type { ImportPlan } from '../exchange/planImport';

const useStyles = makeStyles({
  scroller: {
    boxSizing: 'border-box',
    maxHeight: '280px',
    border: LINE,
    borderRadius: tokens.borderRadiusXLarge,
    overflowY: 'auto',
  },
  records: { position: 'relative', margin: 0, padding: 0, listStyleType: 'none' },
  record: {
    position: 'absolute',
    insetInline: 0,
    top: 0,
    padding: `${tokens.spacingVerticalXS} ${tokens.spacingHorizontalM}`,
  },
  odd: { color: tokens.colorStatusDangerForeground1 },
});

/**
 * Typed over the whole union of actions, so a new action doesn't compile until it has its words
 * here.
 */
const ACTIONS: Readonly<Record<Planned['action'], string>> = {
  create: 'will be new',
  update: 'will change',
  keep: 'stays as it is',
};

interface ImportPreviewProps {
  domain: ImportExportDomain;
  plan: ImportPlan;
  /** What is left out, which stands before what is imported. */
  children: ReactNode;
}

/** What the whole import changes, and each record as it will be stored: odd ones first, unchanged ones last. */
export function ImportPreview({ domain, plan, children }: ImportPreviewProps) {
  const styles = useStyles();
  const scroller = useRef<HTMLDivElement>(null);
  // Sorting makes a copy, so the plan keeps its own order, and it is stable, so records of equal
  // rank stay in plan order.
  const records = useMemo(() => plan.records.toSorted((one, other) => placeOf(one) - placeOf(other)), [plan]);
  // Rows start at a guess of 48 pixels and are then measured through their ref, which finds the
  // row by its data-index. The initial height matches the scroller's maximum, so there are rows to
  // draw before the scroller has been measured.
  const virtualizer = useVirtualizer({
    count: records.length,
    getScrollElement: () => scroller.current,
    estimateSize: () => 48,
    initialRect: { width: 0, height: 280 },
    useFlushSync: false,
  });
  return (
    <>
      <NoticeBar>{outcomeOf(domain, plan)}</NoticeBar>
      {children}
      <Caption>Preview of {counted(records.length, domain.noun)}:</Caption>
      {records.length > 0 && (
        <div ref={scroller} tabIndex={0} className={styles.scroller}>
          <ul aria-label="Preview" className={styles.records} style={{ height: virtualizer.getTotalSize() }}>
            {virtualizer.getVirtualItems().map(({ index, key, start }) => {
              const record = records[index];
              return (
                record && (
                  <li
                    key={key}
                    ref={virtualizer.measureElement}
                    data-index={index}
                    aria-posinset={index + 1}
                    aria-setsize={records.length}
                    className={styles.record}
                    style={{ transform: `translateY(${start}px)` }}
                  >
                    <strong>{record.name}</strong> {ACTIONS[record.action]}:{' '}
                    {/* Names in Urdu would change places with the figures beside them. */}
                    {record
                      .text()
                      .split(/(, | · )/)
                      .map((part, place) => (
                        <bdi key={place}>{part}</bdi>
                      ))}
                    {record.odd && <span className={styles.odd}> — look again: {record.odd}</span>}
                  </li>
                )
              );
            })}
          </ul>
        </div>
      )}
    </>
  );
}

/**
 * Oddness outranks the action: an odd record that stays as it is gets 0, not 2, and so isn't
 * buried at the end. New and changed records share rank 1.
 */
const placeOf = ({ action, odd }: Planned): number => (odd ? 0 : action === 'keep' ? 2 : 1);

/**
 * The order here is the order in the notice. Stock is written as a plain number, the other totals
 * as money.
 */
const MOVED: readonly (readonly [keyof Moves, string, (amount: number) => string])[] = [
  ['stock', 'Stock', formatNum],
  ['cash', 'Cash in hand', formatRs],
  ['bank', 'Bank accounts', formatRs],
  ['toReceive', 'Owed to the shop', formatRs],
  ['toPay', 'Owed by the shop', formatRs],
];

/**
 * Parts with a count of zero are dropped: 0 new, 2 changed and 5 kept give "2 changed, 5 as
 * before." With all three at zero, the joined text is empty and "Nothing to import" takes its
 * place.
 */
function outcomeOf({ noun }: ImportExportDomain, { counts, moves }: ImportPlan): string {
  const { create, update, keep } = counts;
  const records = [
    create > 0 && counted(create, `new ${noun}`),
    update > 0 && `${formatNum(update)} changed`,
    keep > 0 && `${formatNum(keep)} as before`,
  ];
  // Only a rise gets its sign here; the sign of a fall is left to the formatter.
  const moved = MOVED.filter(([what]) => moves[what] !== 0).map(
    ([what, label, shown]) => `${label}: ${moves[what] > 0 ? '+' : ''}${shown(moves[what])}.`,
  );
  return [`${records.filter(Boolean).join(', ') || 'Nothing to import'}.`, ...moved].join(' ');
}
