// Works out what a list would do to the books, before any of it is stored.
import { askAbout, type Answers, type Asked } from './questions';
import { FAILED_FORMULA } from './cells';
import type { ImportColumn, ImportExportDomain, LeftOut, ListRow, Moves, Planned } from './domain';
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
  answers: Answers = {},
): ImportPlan {
  const listed = rowsOf(table, mapping).map((row) => ({ ...row, leftOut: whyNoValue(row, domain.dbColumns) }));
  const { rows, questions } = askAbout(domain.key, listed, mapping, answers);
  const planned = domain.gather(rows).map((ofRecord) => ({ ...domain.plan(ofRecord), rows: ofRecord }));
  const [records, others] = withOwnCodes(planned);
  const counts = { create: 0, update: 0, keep: 0 };
  const moves = { stock: 0, cash: 0, toReceive: 0, toPay: 0 };
  for (const record of records) {
    counts[record.action]++;
    for (const [what, amount = 0] of Object.entries(record.moves ?? {})) moves[what as keyof Moves] += amount;
  }
  const leftOut = [...planned.flatMap((record) => record.leftOut ?? []), ...others].sort(
    (one, other) => one.row - other.row,
  );
  return { questions, records, leftOut, counts, moves };
}

/** The records without those whose code or number an earlier one has, and why these are left out. */
function withOwnCodes(planned: readonly PlannedRecord[]): [PlannedRecord[], LeftOut[]] {
  const taken = new Map<string, string>();
  const others: LeftOut[] = [];
  const records = planned.filter(({ name, codes = [], rows }) => {
    if (!name) return false;
    const code = codes.find((one) => taken.has(one));
    if (code === undefined) codes.forEach((one) => taken.set(one, name));
    else
      others.push(...rows.map(({ number }) => ({ row: number, why: `“${taken.get(code)}” has the code ${code} too` })));
    return code === undefined;
  });
  return [records, others];
}

/** Why a row can't be imported that has a failed formula in a column that feeds a field; nothing when it has none. */
function whyNoValue({ cells }: ListRow, columns: readonly ImportColumn[]): string | undefined {
  const failed = columns.find(({ key }) => FAILED_FORMULA.test(cells[key]?.trim() ?? ''));
  return (
    failed &&
    `the formula for ${failed.label} failed with ${cells[failed.key]?.trim()}. Mend it in the file, then import this row again`
  );
}
