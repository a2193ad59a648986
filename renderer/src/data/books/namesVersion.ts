import type { ErpDomain } from '#shared/erp/snapshot';
import { versionOf } from './versions';

/**
 * Makes a version of a list's names, which grows only when a record comes, goes or is renamed. Every sale changes a
 * balance or a stock, which is no reason to work out 50,000 rows that show only the name.
 */
export function namesVersion<Row extends { id: number; name: string }>(
  domain: ErpDomain,
  records: readonly Row[],
  nameOf: (record: Row) => string = ({ name }) => name,
): () => number {
  let known: readonly Row[] = [];
  let comparedAt = 0;
  let version = 0;
  const isKnown = (record: Row, index: number): boolean => {
    const old = known[index];
    return old === record || (old?.id === record.id && nameOf(old) === nameOf(record));
  };
  return () => {
    const now = versionOf(domain);
    if (now === comparedAt) return version;
    comparedAt = now;
    if (records.length !== known.length || !records.every(isKnown)) version++;
    known = records.slice();
    return version;
  };
}
