import type { LookupFunction } from 'node:net';

/** A program on this computer may listen on either address, and not every system's own list has both. */
export const lookUpHere: LookupFunction = (_host, { all }, answer) => {
  if (!all) return answer(null, '127.0.0.1', 4);
  answer(null, [
    { address: '127.0.0.1', family: 4 },
    { address: '::1', family: 6 },
  ]);
};
