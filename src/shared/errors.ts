/** What something that was thrown says, in its own words. */
export const messageOf = (error: unknown): string => (error instanceof Error ? error.message : String(error));

/** The system's code of an error, such as "ENOSPC"; empty when it has none. */
export function codeOf(error: unknown): string {
  return error instanceof Error && 'code' in error && typeof error.code === 'string' ? error.code : '';
}

/** SQLite has longer codes for its closer reasons: SQLITE_IOERR_WRITE is a kind of SQLITE_IOERR. */
export function findByCode<T>(table: Readonly<Record<string, T>>, code: string): T | undefined {
  return table[code] ?? table[code.split('_').slice(0, 2).join('_')];
}
