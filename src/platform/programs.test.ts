/*
 * Runs real shells to check the time limit and the outcome of `runProgram`.
 */
import { expect, test } from 'vitest';
import { runProgram } from './programs';

test.skipIf(process.platform === 'win32')('a program that hangs is ended, whatever it started', async () => {
  const start = performance.now();
  // Both sleeps inherit the ignored TERM and hold the output pipes open.
  await expect(runProgram('sh', ['-c', 'trap "" TERM; sleep 30 & sleep 30'], { limit: 300 })).rejects.toThrow(
    'sh has not ended within 0.3 seconds',
  );
  expect(performance.now() - start).toBeLessThan(5000);
  // A nonzero exit code still resolves instead of failing.
  expect(await runProgram('sh', ['-c', 'cat; exit 3'], { input: 'in time', limit: 20_000 })).toEqual({
    code: 3,
    output: 'in time',
    errors: '',
  });
});
