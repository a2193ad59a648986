import { useEffect, useMemo, useState } from 'react';
import { prepareSearch } from './searchEverything';

/**
 * Brings the index up to date with a version of the books while it is wanted, and answers whether it is. Mostly it is at
 * once; the first time in a large shop, keys and painting get their turn between the steps.
 */
export function usePreparedSearch(isWanted: boolean, books?: number): boolean {
  const unfinished = useMemo(() => {
    if (!isWanted) return undefined;
    const steps = prepareSearch();
    return steps.next().done ? undefined : steps;
    // eslint-disable-next-line react-hooks/exhaustive-deps -- the books are read from the mirror
  }, [isWanted, books]);
  const [finished, setFinished] = useState<typeof unfinished>();

  useEffect(() => {
    if (!unfinished) return undefined;
    // A chain of timers would rest four milliseconds after each step.
    const { port1, port2 } = new MessageChannel();
    port1.onmessage = () => (unfinished.next().done ? setFinished(unfinished) : port2.postMessage(null));
    port2.postMessage(null);
    return () => port1.close();
  }, [unfinished]);

  return !unfinished || unfinished === finished;
}
