// The cloud writes times as `YYYY-MM-DD HH:MM:SS` in UTC; the books keep ISO texts.

/** Null for what is no time. Milliseconds are dropped. */
export function toMysqlDateTime(value: string | number | null | undefined): string | null {
  if (value === null || value === undefined) return null;
  const iso = typeof value === 'number' ? isoOf(value) : mysqlToIso(value);
  return iso?.slice(0, 19).replace('T', ' ') ?? null;
}

/** Null for what is no time. A day alone is its midnight in UTC. */
export function mysqlToIso(value: string | null | undefined): string | null {
  if (value === null || value === undefined) return null;
  if (/^\d{4}-\d\d-\d\d(T|$)/.test(value)) return isoOf(value);
  return /^\d{4}-\d\d-\d\d /.test(value) ? isoOf(`${value.replace(' ', 'T')}Z`) : null;
}

function isoOf(value: string | number): string | null {
  const time = new Date(value);
  return Number.isNaN(time.getTime()) ? null : time.toISOString();
}
