import { expect, test } from 'vitest';
import { createLog } from './log';

test('secrets never reach the log, and a system error tells its reason', () => {
  const lines: string[] = [];
  const log = createLog([{ stream: { write: (line) => lines.push(line) } }]);
  log.info({ phone: '0300', password: 'hunter2', session: { token: 'hunter2' }, request: { headers: { authorization: 'hunter2' } } }, 'signed in');
  log.error({ err: Object.assign(new Error('no space'), { code: 'ENOSPC' }) }, 'not saved');
  expect(lines.join()).toContain('0300');
  expect(lines.join()).toContain('ENOSPC');
  expect(lines.join()).not.toContain('hunter2');
});
