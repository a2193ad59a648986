import { useState } from 'react';

interface Named {
  id: number | string;
  name: string;
}

/**
 * A `version` for `useListRows` whose rows show the names of other records. It grows only when one of those comes, goes
 * or is renamed. Every sale changes a balance or a stock, which is no reason to work out 50,000 rows again.
 */
export function useNamesVersion(records: readonly Named[]): number {
  const [versionOf] = useState(namesVersion);
  return versionOf(records);
}

export function namesVersion(): (records: readonly Named[]) => number {
  let known: readonly Named[] = [];
  let version = 0;
  const isKnown = (record: Named, index: number): boolean => {
    const old = known[index];
    return old === record || (old?.id === record.id && old.name === record.name);
  };
  return (records) => {
    if (records.length !== known.length || !records.every(isKnown)) {
      known = records.slice();
      version++;
    }
    return version;
  };
}
