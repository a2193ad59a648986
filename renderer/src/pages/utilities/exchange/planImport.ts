// Works out what a list would do to the books, before any of it is stored.
import type { Answers, Asked } from './question';
import { askAbout } from './questions';
import { DAY_OF_CELL, FAILED_FORMULA, dateIn } from './cells';
import {
  Refusal,
  type ImportColumn,
  type ImportExportDomain,
  type LeftOut,
  type ListRow,
  type Moves,
  type Planned,
} from './domain';
import { rowsOf, type FileTable, type Mapping } from './table';

export interface ImportPlan {
  /** What the list can mean in two ways, and how that is answered so far. */
  questions: readonly Asked[];
  records: readonly PlannedRecord[];
  leftOut: readonly LeftOut[];
  /** How many records each outcome has. */
  counts: Readonly<Record<Planned['action'], number>>;
  moves: Required<Moves>;
}

export interface PlannedRecord extends Planned {
  rows: readonly ListRow[];
}

export function planImport(
  domain: ImportExportDomain,
  table: FileTable,
  mapping: Mapping,
  answers: Answers,
): ImportPlan {
  const used = Object.fromEntries(Object.entries(mapping).filter(([, header]) => table.headers.includes(header)));
  const listed = rowsOf(table, used).map((row) => ({ ...row, leftOut: whyNoRecord(row, domain.dbColumns) }));
  const { rows, questions } = askAbout(domain.key, listed, used, answers, table.headers);
  const leftOut: LeftOut[] = [];
  const taken = new Map<string, string>();
  const records = domain.gather(rows).flatMap((ofRecord): PlannedRecord[] => {
    try {
      const planned = domain.plan(ofRecord);
      const { name, codes = [] } = planned;
      const code = codes.find((one) => taken.has(one));
      if (code !== undefined)
        throw new Refusal(
          `“${taken.get(code)}” in another row has ${code} too. If several share it, choose no column for such codes`,
        );
      codes.forEach((one) => taken.set(one, name));
      leftOut.push(...(planned.leftOut ?? []));
      return [{ ...planned, rows: ofRecord }];
    } catch (error) {
      if (!(error instanceof Refusal)) throw error;
      leftOut.push(...(error.leftOut ?? ofRecord.map(({ number }) => ({ row: number, why: error.message }))));
      return [];
    }
  });
  const counts = { create: 0, update: 0, keep: 0 };
  const moves = { stock: 0, cash: 0, bank: 0, toReceive: 0, toPay: 0 };
  for (const record of records) {
    counts[record.action]++;
    for (const [what, amount = 0] of Object.entries(record.moves ?? {})) moves[what as keyof Moves] += amount;
  }
  leftOut.sort((one, other) => one.row - other.row);
  return { questions, records, leftOut, counts, moves };
}

/** Why a row is none of a record: it has more columns than the others, or a spreadsheet program lost what was typed. */
function whyNoRecord({ cells, beyond }: ListRow, columns: readonly ImportColumn[]): string | undefined {
  // A typed list may have a comma in 13,400.
  if (beyond)
    return `it has “${beyond}” beyond the last column. Write 13400 without a comma, or give that column a heading`;
  const day = columns.find(({ key }) => key !== 'date' && DAY_OF_CELL.test(cells[key] ?? ''));
  if (day)
    return `${day.label} is the day ${dateIn(cells[day.key] ?? '')}. Spreadsheet programs make one of 1/2 and 1-2: write 0.5 for a half, and '1-2 for a code`;
  const failed = columns.find(({ key }) => FAILED_FORMULA.test(cells[key] ?? ''));
  return (
    failed &&
    `the formula for ${failed.label} failed with ${cells[failed.key]}. Mend it in the file, then import this row again`
  );
}
