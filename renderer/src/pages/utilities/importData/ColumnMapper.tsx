import { useMemo, useState } from 'react';
import { Badge, Checkbox, Field, ProgressBar, makeStyles, tokens } from '@fluentui/react-components';
import { ArrowImportRegular } from '@fluentui/react-icons';
import { formatNum, useFromBooks, type Followed } from '#data/books';
import { usePermissions } from '#data/rights/usePermissions';
import { setSettings, useSettings } from '#data/settings/settingsStore';
import { Dropdown, NoticeBar, ReasonButton, notify, windowUpTo, type ToastMessage } from '#kit';
import { Caption, Columns, Panel, Row, Title } from '#kit/page/cards';
import type { ParsedWorkbook } from '#services/spreadsheets';
import type { ImportChoices } from '#shared/settings/settings';
import type { ImportColumn, ImportExportDomain } from '../exchange/domain';
import { LABELS } from '../exchange/domains';
import { planImport } from '../exchange/planImport';
import { lastingIn } from '../exchange/questions';
import { runImport, useImportProgress, type ImportResult } from '../exchange/runImport';
import { NOT_MAPPED, matchColumns, tableOf } from '../exchange/table';
import { ImportPreview } from './ImportPreview';
import { ImportQuestions } from './ImportQuestions';

const useStyles = makeStyles({
  sides: {
    display: 'grid',
    gridTemplateColumns: 'minmax(0, 2fr) minmax(0, 3fr)',
    alignItems: 'start',
    gap: tokens.spacingHorizontalM,
    [windowUpTo(900)]: { gridTemplateColumns: 'minmax(0, 1fr)' },
  },
  outcome: { position: 'sticky', top: 0, [windowUpTo(900)]: { position: 'static' } },
  field: { alignContent: 'start' },
  errors: {
    boxSizing: 'border-box',
    maxHeight: '140px',
    overflowY: 'auto',
    padding: tokens.spacingHorizontalM,
    borderRadius: tokens.borderRadiusXLarge,
    backgroundColor: tokens.colorStatusDangerBackground1,
    whiteSpace: 'pre-wrap',
  },
});

type FollowedBooks = readonly [Followed, ...Followed[]];
const READ: FollowedBooks = ['items', 'categories', 'units', 'parties', 'ledger'];
const UNCHANGED: FollowedBooks = ['today'];

/** Names, among the answers, the file for which they were given. */
const FILE = 'file';

const markOf = (text: string): string => {
  let mark = 0;
  for (let at = 0; at < text.length; at++) mark = (mark * 31 + text.charCodeAt(at)) | 0;
  return String(mark);
};

const ONE_AT_A_TIME: ToastMessage = {
  title: 'Another window is importing a list',
  body: 'Wait until it has finished. Then this page shows what is still new.',
  intent: 'warning',
};

const NOTHING_CHOSEN: ImportChoices = { mapping: {}, answers: {} };

interface ColumnMapperProps {
  domain: ImportExportDomain;
  parsed: ParsedWorkbook;
}

/** Says which column of the file feeds which field, asks what the list can mean in two ways, and imports it. */
export function ColumnMapper({ domain, parsed }: ColumnMapperProps) {
  const styles = useStyles();
  const mayImport = usePermissions().can('utilities', 'edit');
  const progress = useImportProgress();
  const [hasHeader, setHasHeader] = useState(true);
  const [last, setResult] = useState<{ parsed: ParsedWorkbook; result: ImportResult }>();
  // What became of another file says nothing about this one.
  const result = last?.parsed === parsed ? last.result : undefined;
  const table = useMemo(() => tableOf(parsed, hasHeader, domain, LABELS), [domain, parsed, hasHeader]);
  const list = [domain.key, ...table.headers].join(' | ');
  const { [list]: choices = NOTHING_CHOSEN } = useSettings().importChoices;
  const mapping = useMemo(
    () => ({ ...matchColumns(domain.dbColumns, table), ...choices.mapping }),
    [domain, table, choices],
  );
  // Last month's answer about the stock must not count for a new list with the same columns.
  const file = useMemo(() => markOf(JSON.stringify(table.rows)), [table]);
  const answers = choices.answers[FILE] === file ? choices.answers : lastingIn(choices.answers);
  const choose = (changed: Partial<ImportChoices>): void => {
    // At once, so that nobody answers anew who looks something up on another page first.
    setSettings({ importChoices: { [list]: { ...choices, ...changed } } });
    setResult(undefined);
  };
  const running = progress?.plan;
  const plan = useFromBooks(
    () => running ?? planImport(domain, table, mapping, answers),
    [domain, table, mapping, answers, running],
    // While it runs, an import changes the books thousands of times, and its plan stays.
    ...(running ? UNCHANGED : READ),
  );

  const count = table.rows.length;
  const leftOut = table.headers.filter((header) => !Object.values(mapping).includes(header));
  const isMissing = ({ key, required, askedBy, orElse = [] }: ImportColumn): boolean =>
    count > 0 &&
    (required ||
      mapping[key] === '' ||
      (mapping[key] !== NOT_MAPPED && leftOut.some((header) => askedBy?.test(header)))) &&
    ![key, ...orElse].some((one) => table.headers.includes(mapping[one] ?? NOT_MAPPED));
  const missing = domain.dbColumns.find(isMissing);
  // A question says itself what becomes of its column, and one that completes the names is imported with them.
  const isAsked = (header: string): boolean =>
    plan.questions.some(({ text, answer }) => answer === header || text.includes(`“${header}”`));
  const unused = leftOut.filter((header) => !isAsked(header));
  const open = plan.questions.find(({ answer }) => answer === undefined);
  const errors = result?.errors ?? plan.leftOut.map(({ row, why }) => `Row ${row}: ${why}`);

  // Two windows that import the same list would both find that the books lack its rows.
  const start = (): Promise<void> =>
    navigator.locks.request('tavo.import', { ifAvailable: true }, async (isAlone) => {
      if (!isAlone) return void notify(ONE_AT_A_TIME);
      setResult(undefined);
      setResult({ parsed, result: await runImport(domain, plan) });
    });

  return (
    <div className={styles.sides}>
      <Panel>
        {!progress && !missing && (
          <ImportQuestions
            questions={plan.questions}
            onAnswer={(id, answer) => choose({ answers: { ...answers, [FILE]: file, [id]: answer } })}
          />
        )}
        <Title>Map columns — {domain.label}</Title>
        <Checkbox
          label="First row is header"
          checked={hasHeader}
          onChange={(_, { checked }) => setHasHeader(checked === true)}
        />
        <Columns least={180}>
          {domain.dbColumns.map((column) => (
            <Field
              key={column.key}
              className={styles.field}
              label={column.required ? `${column.label} *` : column.label}
              validationState={isMissing(column) ? 'warning' : 'none'}
              validationMessage={
                isMissing(column)
                  ? `Choose the column that holds it, or add one to the file${column.askedBy ? `. “${NOT_MAPPED}” leaves it out` : ''}`
                  : undefined
              }
            >
              <Dropdown
                options={[NOT_MAPPED, ...table.headers]}
                value={mapping[column.key] ?? (isMissing(column) ? '' : NOT_MAPPED)}
                onChange={(header) => choose({ mapping: { ...choices.mapping, [column.key]: header } })}
              />
            </Field>
          ))}
        </Columns>
      </Panel>
      {/* What will be stored stays in sight while answers beside it are changed. */}
      <Panel className={styles.outcome}>
        <Row wrap>
          <ReasonButton
            appearance="primary"
            icon={<ArrowImportRegular />}
            disabledFocusable={!!progress || !mayImport}
            whyNot={
              count === 0
                ? 'The file has no rows to import.'
                : missing
                  ? `Choose first which column holds the ${missing.label}.`
                  : open && `Answer this question first: ${open.text} …`
            }
            // Ignores the second click of a double click. A short list is imported by then.
            onClick={({ detail }) => detail < 2 && void start()}
          >
            {progress ? 'Importing…' : `Import ${count} rows`}
          </ReasonButton>
          {result && (
            <Badge appearance="tint" size="large" color={result.skipped > 0 ? 'warning' : 'success'}>
              {result.created} created · {result.updated} updated{result.skipped > 0 && ` · ${result.skipped} skipped`}
            </Badge>
          )}
        </Row>
        {unused.length > 0 && !progress && (
          <NoticeBar intent="warning">
            <strong>Not imported: {unused.map((header) => `“${header}”`).join(', ')}.</strong> What they say, such as
            free goods, won’t be in the books. If a field needs one, choose it there.
          </NoticeBar>
        )}
        {!mayImport && <Caption>Your role may not import data. Ask the owner.</Caption>}
        {progress ? (
          <Field label={`Importing row ${formatNum(progress.done + 1)} of ${formatNum(progress.total)}`}>
            <ProgressBar thickness="large" value={progress.done} max={progress.total} />
          </Field>
        ) : missing ? undefined : open && !result ? (
          // Rows that can mean two things would be shown as wrong.
          <Caption>Answer the questions, and you see here what will be stored.</Caption>
        ) : (
          <ImportPreview domain={domain} plan={plan}>
            {/* All reasons in one text element, because a file may hold thousands of rows that can't be imported. */}
            {errors.length > 0 && (
              <>
                <Caption>{result ? 'These rows were left out:' : 'These rows will be left out:'}</Caption>
                <div role="log" aria-label="Skipped rows" tabIndex={0} className={styles.errors}>
                  {errors.join('\n')}
                </div>
              </>
            )}
          </ImportPreview>
        )}
      </Panel>
    </div>
  );
}
