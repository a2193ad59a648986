/** The message of something that was thrown. */
export const messageOf = (error: unknown): string => (error instanceof Error ? error.message : String(error));

/** The system's code of an error, such as "ENOSPC"; empty when it has none. */
export function codeOf(error: unknown): string {
  return error instanceof Error && 'code' in error && typeof error.code === 'string' ? error.code : '';
}

/** SQLite has longer codes for its closer reasons: SQLITE_IOERR_WRITE is a kind of SQLITE_IOERR. */
export function findByCode<T>(table: Readonly<Record<string, T>>, code: string): T | undefined {
  return table[code] ?? table[code.split('_').slice(0, 2).join('_')];
}

const FAULTS = ['TypeError', 'ReferenceError', 'RangeError', 'SyntaxError', 'AssertionError', 'SqliteError'];

/** The table's sentence for an error of the system, `internal` for a fault of the program, or else the error's own. */
export function explainWith(byCode: Readonly<Record<string, string>>, error: unknown, internal: string): string {
  if (!(error instanceof Error)) return internal;
  const code = codeOf(error);
  const known = findByCode(byCode, code);
  if (known) return known;
  return FAULTS.includes(error.name) || code !== '' || error.message === '' ? internal : error.message;
}
