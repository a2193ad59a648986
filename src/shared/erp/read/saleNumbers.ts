import type { ErpExecutor } from '../../db/executor';

/** The number that the next sale with this prefix follows. */
export async function largestSaleNumber(exec: ErpExecutor, prefix: string): Promise<number> {
  const [last] = await exec.query<{ number: number | null }>(
    'SELECT max(number) AS number FROM sale_numbers WHERE head IN (?, ?)',
    [prefix, `${prefix}-`],
  );
  return last?.number ?? 0;
}
