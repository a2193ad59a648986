import { utils, write } from '@e965/xlsx';
import { readWorkbook } from '#services/spreadsheets/readFiles';
import { isOfList } from '#shared/erp/write/soundDocument';
import { LABELS, getDomain } from './domains';
import { planImport } from './planImport';
import type { Answers } from './question';
import { runImport } from './runImport';
import { matchColumns, tableOf, type Mapping } from './table';

type Cell = string | number | null;

/** A workbook as base64, with cells merged as in "B1:C1". */
export function workbookOf(lines: readonly (readonly Cell[])[], ...merged: string[]): string {
  const sheet = utils.aoa_to_sheet(lines.map((line) => [...line]));
  sheet['!merges'] = merged.map((range) => utils.decode_range(range));
  return write(utils.book_new(sheet), { type: 'base64', bookType: 'xlsx' }) as string;
}

export const csvOf = (...lines: string[]): string => Buffer.from(lines.join('\n')).toString('base64');

/** What the page shows of a file before it is imported, with the columns that match by themselves or were chosen. */
function planOf(key: string, file: string, answers: Answers = {}, chosen: Mapping = {}) {
  const domain = getDomain(key);
  const table = tableOf(readWorkbook(file, 'list'), true, domain, LABELS);
  const plan = planImport(domain, table, { ...matchColumns(domain.dbColumns, table), ...chosen }, answers);
  for (const { write: op } of plan.records)
    if (op && 'draft' in op && !isOfList(op.draft)) throw new Error('The host lets nobody but the owner import this.');
  return plan;
}

/** The same as texts: each question with its answers, each record, and each row that is left out. */
export function shownOf(key: string, file: string, answers?: Answers, chosen?: Mapping): string[] {
  const { questions, records, leftOut } = planOf(key, file, answers, chosen);
  return [
    ...questions.map(({ text, answers: choices, answer }) =>
      [`${text}?`, ...choices.map(({ id, label }) => (id === answer ? `[${label}]` : label))].join(' / '),
    ),
    ...records.map(({ action, name, text, odd }) => `${action} ${name}: ${text()}${odd ? ` — ${odd}` : ''}`),
    ...leftOut.map(({ row, why }) => `Row ${row}: ${why}`),
  ];
}

/** Imports a file as its page does. */
export const importFile = (key: string, file: string, answers?: Answers, chosen?: Mapping) =>
  runImport(getDomain(key), planOf(key, file, answers, chosen));
