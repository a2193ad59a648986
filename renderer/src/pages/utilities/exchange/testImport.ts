import { readWorkbook } from '#services/spreadsheets/readFiles';
import { writeXlsx } from '#services/spreadsheets/writeFiles';
import { mappingOf, matchColumns, tableOf } from './columnMatching';
import { getDomain } from './domains';
import { runImport } from './runImport';

export type Cells = Record<string, string | number>;

/** Imports a sheet as its page does, with the columns that match by themselves. */
export function importRows(
  key: string,
  records: readonly Cells[],
  file = writeXlsx([{ name: 'List', rows: records }]),
) {
  const domain = getDomain(key);
  const table = tableOf(readWorkbook(file, 'list'), true, domain);
  return runImport(domain, table.rows, mappingOf(domain.dbColumns, matchColumns(domain.dbColumns, table).mapping, {}));
}
