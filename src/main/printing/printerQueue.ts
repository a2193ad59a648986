import { SerialQueue } from '#basics/serialQueue';

const queue = new SerialQueue();
/** For each address, how to fail the receipts that wait there. */
const waiting = new Map<string, Set<(why: unknown) => void>>();

/** Receipts for one printer go one after the other. A printer, or its port, serves only one job at a time. */
export function printInTurn(address: string, print: () => Promise<void>): Promise<void> {
  return new Promise((done, fail) => {
    const others = waiting.get(address) ?? new Set();
    waiting.set(address, others.add(fail));
    queue.run(async () => (others.delete(fail) ? print() : undefined), address).then(done, fail);
  });
}

/** Fails the receipts that wait for any printer. */
export function failAllWaiting(why: unknown): void {
  for (const address of waiting.keys()) failWaiting(address, why);
}

/** Fails all receipts that wait for this printer. A stuck one would get the beginning of each, minutes apart. */
export function failWaiting(address: string, why: unknown): void {
  for (const fail of waiting.get(address) ?? []) fail(why);
  waiting.get(address)?.clear();
}
