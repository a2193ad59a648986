/*
 * Shows a form for a program and a period, and saves the books of that period as a file for that
 * program. The state holds the dates just as they were typed. Each render reads them anew into
 * `from` and `to`, which feed both the counts on display and the export, so the two speak of the
 * same period. A click goes through `run` to `exportFor`, which builds the file, has it saved and
 * reports by toast. `periodProblem` gives the button its reason not to start.
 */
import { useState } from 'react';
import { Field, makeStyles, tokens } from '@fluentui/react-components';
import { ArrowDownloadRegular } from '@fluentui/react-icons';
import { PARTIES, useFromBooks } from '#data/books';
import { DateField, Dropdown, NoticeBar, ReasonButton, dateProblem, notify, notifyFailure, useAction } from '#kit';
import { Columns, Panel, Stack, Title } from '#kit/page/cards';
import { saveFile } from '#services/files';
import { stringToBase64 } from '#services/spreadsheets';
import { parseDisplayDate, readTypedDate } from '#shared/rules/dates';
import { FILE_META, SOFTWARE, buildAccountingFile, documentsWithin, type Software } from './accounting';

/**
 * The Record type makes the compiler demand a text here for each member of Software.
 */
const EXPLAINERS: Record<Software, string> = {
  Tally: 'Generates a Tally-compatible XML voucher file you can import from Gateway of Tally › Import Data.',
  QuickBooks: 'Produces an IIF file ready to import into QuickBooks Desktop, mapping parties to customers/vendors.',
  Busy: 'Exports a Busy-formatted file with masters and vouchers for the selected period.',
};

/**
 * `facts` is a grid of two columns, a label and its value. The zero margins undo those that
 * browsers give to dl and dd.
 */
const useStyles = makeStyles({
  start: { alignSelf: 'flex-start' },
  settings: { alignSelf: 'start' },
  facts: { display: 'grid', gridTemplateColumns: 'auto 1fr', gap: tokens.spacingVerticalXS, margin: 0 },
  fact: { margin: 0, fontWeight: tokens.fontWeightSemibold, textAlign: 'end' },
});

/** The parties and the documents of a period, as a file for another accounting program. */
export function AccountingExportTab() {
  const styles = useStyles();
  const [software, setSoftware] = useState<Software>('Tally');
  const [typedFrom, setFrom] = useState('01/04/2026');
  const [typedTo, setTo] = useState('05/07/2026');
  // Where readTypedDate gives undefined, as it may for a half-typed date, the default turns it
  // into '', so the count and the export get a string in any case.
  const [from = '', to = ''] = [typedFrom, typedTo].map((date) => readTypedDate(date));
  const { busy, run } = useAction();
  const extension = FILE_META[software];
  const partyCount = useFromBooks(() => PARTIES.length, [], 'parties');
  const documentCount = useFromBooks(() => documentsWithin(from, to).length, [from, to], 'ledger');
  const facts = {
    Period: `${from} – ${to}`,
    'Party masters': partyCount,
    'Ledger entries in range': documentCount,
    'File type': `.${extension}`,
  };

  return (
    <Columns least={320}>
      <Panel className={styles.settings}>
        <Title>Export settings</Title>
        <Field label="Accounting software">
          <Dropdown options={SOFTWARE} value={software} onChange={setSoftware} />
        </Field>
        <Columns least={140}>
          <DateField label="From date" value={typedFrom} onType={setFrom} />
          <DateField label="To date" value={typedTo} onType={setTo} />
        </Columns>
        <ReasonButton
          appearance="primary"
          icon={<ArrowDownloadRegular />}
          className={styles.start}
          disabledFocusable={busy}
          whyNot={periodProblem(typedFrom, typedTo)}
          onClick={() => void run(() => exportFor(software, from, to))}
        >
          Export for {software}
        </ReasonButton>
      </Panel>
      <Stack>
        <NoticeBar>{EXPLAINERS[software]}</NoticeBar>
        <Panel>
          <Title>What's included</Title>
          Sales, purchases and payments within the selected range are included, alongside item and party masters so
          references resolve on import.
          <dl className={styles.facts}>
            {Object.entries(facts).map(([label, value]) => (
              <Fact key={label} label={label} value={value} />
            ))}
          </dl>
        </Panel>
      </Stack>
    </Columns>
  );
}

/** Why there can't be a file of this period. A side without a date is open. */
function periodProblem(...typed: [from: string, to: string]): string | undefined {
  // This looks at the typed texts and comes before the comparison, which skips a side that gives
  // no date and so would let a mistyped one through.
  if (typed.some((date) => dateProblem('', date))) return 'Put the dates right first.';
  const [from, to] = typed.map((date) => parseDisplayDate(readTypedDate(date) ?? ''));
  // Only two given dates are compared, and the same day on both sides passes. From 05/07/2026 to
  // 01/04/2026 gives the message.
  return from && to && to < from ? 'The period ends before it begins. Change one of the dates.' : undefined;
}

/**
 * The fragment leaves dt and dd as direct children of the dl, so each takes a grid cell of its
 * own. An element around them would put both into one.
 */
function Fact({ label, value }: { label: string; value: string | number }) {
  return (
    <>
      <dt>{label}</dt>
      <dd className={useStyles().fact}>{value}</dd>
    </>
  );
}

/** Never fails: a toast tells how it went. */
async function exportFor(software: Software, from: string, to: string): Promise<void> {
  const extension = FILE_META[software];
  // The file is built inside the try as well, so an error in building it ends in the same toast as
  // one in saving it.
  try {
    const saved = await saveFile({
      base64Data: stringToBase64(buildAccountingFile(software, from, to)),
      defaultPath: `${software.toLowerCase()}-export.${extension}`,
      filters: [{ name: `${software} file`, extensions: [extension] }],
    });
    // A falsy result without an error shows no toast at all.
    if (saved) notify({ title: `Exported for ${software}`, body: `Saved as .${extension}`, intent: 'success' });
  } catch (error) {
    notifyFailure(error, 'Export failed');
  }
}
