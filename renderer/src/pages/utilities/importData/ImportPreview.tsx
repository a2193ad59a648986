import { MessageBar, MessageBarBody, makeStyles, tokens } from '@fluentui/react-components';
import { formatNum, formatRs } from '#data/books';
import { Caption } from '#kit/page/cards';
import { counted } from '#shared/rules/counted';
import type { ImportExportDomain, Moves, Planned } from '../exchange/domain';
import type { ImportPlan } from '../exchange/planImport';

const PREVIEWED = 10;

const useStyles = makeStyles({
  records: {
    display: 'grid',
    gap: tokens.spacingVerticalS,
    boxSizing: 'border-box',
    maxHeight: '280px',
    margin: 0,
    padding: tokens.spacingHorizontalM,
    border: `${tokens.strokeWidthThin} solid ${tokens.colorNeutralStroke2}`,
    borderRadius: tokens.borderRadiusXLarge,
    overflowY: 'auto',
    listStyleType: 'none',
  },
});

const ACTIONS: Readonly<Record<Planned['action'], string>> = {
  create: 'will be new',
  update: 'will change',
  keep: 'stays as it is',
};

/** What the whole import changes, and the first records as they will be stored. */
export function ImportPreview({ domain, plan }: { domain: ImportExportDomain; plan: ImportPlan }) {
  const styles = useStyles();
  const shown = plan.records.slice(0, PREVIEWED);
  return (
    <>
      <MessageBar layout="multiline">
        <MessageBarBody>{outcomeOf(domain, plan)}</MessageBarBody>
      </MessageBar>
      <Caption>
        Preview of the first {shown.length} of {counted(plan.records.length, domain.noun)}:
      </Caption>
      {shown.length > 0 && (
        <ul aria-label="Preview" tabIndex={0} className={styles.records}>
          {shown.map(({ action, name, text }, place) => (
            <li key={place}>
              <strong>{name}</strong> {ACTIONS[action]}: {text()}
            </li>
          ))}
        </ul>
      )}
    </>
  );
}

const MOVED: readonly (readonly [keyof Moves, string, (amount: number) => string])[] = [
  ['stock', 'Stock', formatNum],
  ['cash', 'Cash in hand', formatRs],
  ['toReceive', 'Owed to the shop', formatRs],
  ['toPay', 'Owed by the shop', formatRs],
];

function outcomeOf({ noun }: ImportExportDomain, { counts, moves }: ImportPlan): string {
  const { create, update, keep } = counts;
  const records = [
    create > 0 && counted(create, `new ${noun}`),
    update > 0 && `${formatNum(update)} changed`,
    keep > 0 && `${formatNum(keep)} as before`,
  ];
  const moved = MOVED.filter(([what]) => moves[what] !== 0).map(
    ([what, label, shown]) => `${label}: ${moves[what] > 0 ? '+' : ''}${shown(moves[what])}.`,
  );
  return [`${records.filter(Boolean).join(', ') || 'Nothing to import'}.`, ...moved].join(' ');
}
