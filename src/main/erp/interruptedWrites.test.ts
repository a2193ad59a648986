/*
 * Plays a host that stops amid its writes and starts again on the same folder. The first start
 * gets one write that is answered and four that never are. The second must then tell each writer,
 * once, of the cash entries begun in a named window, and whether they were stored.
 */
import { mkdtemp, readFile, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import type { Caller } from '#bridge/server';
import type { ErpWriteOp } from '#shared/erp/writeOp';
import { openInterruptedWrites } from './interruptedWrites';

const [SARA, OWNER] = [2, 1];
const page = (windowId?: string): Caller => ({ id: 'page', windowId, push() {}, onGone() {} });
const CASH: ErpWriteOp = { kind: 'postCashTxn', amount: 70, direction: 'in' };
const NO_MONEY: ErpWriteOp = { kind: 'createUnit', full: 'Packet', short: 'Pkt' };
/**
 * Never settles, as when the process ends before the answer.
 */
const killed = () => new Promise<never>(() => undefined);

test('the next start tells each writer once what became of what the last one has left unanswered', async ({
  onTestFinished,
}) => {
  const folder = await mkdtemp(join(tmpdir(), 'tavo-open-writes-'));
  onTestFinished(() => rm(folder, { recursive: true }));
  const start = () => openInterruptedWrites(folder, async (writeId) => writeId === 'stored');
  const begun: string[] = [];
  // Not awaited, since it would wait forever. It may name `first` before its declaration because
  // it is called only after that.
  const write = (writeId: string, writer: number, from = page('main'), op: ErpWriteOp = CASH) =>
    void first.whileStoring(from, { op, writer, writeId }, () => (begun.push(writeId), killed()));

  const first = start();
  expect(await first.whileStoring(page('main'), { op: CASH, writer: SARA, writeId: 'answered' }, async () => 1)).toBe(
    1,
  );
  write('stored', SARA);
  write('unit', SARA, page('main'), NO_MONEY);
  write('tab', SARA, page());
  write('owners', OWNER);
  // Each write must have reached its callback before the second start reads the folder.
  await expect.poll(() => begun.toSorted()).toEqual(['owners', 'stored', 'tab', 'unit']);
  // Another window is loaded anew meanwhile.
  expect(await first.take(SARA)).toEqual([]);

  const second = start();
  // Of Sara's three, the unit moves no money and the tab has no window id, so neither is told.
  expect(await second.take(SARA)).toEqual([{ what: 'An entry of Rs 70', isStored: true }]);
  expect(await second.take(SARA)).toEqual([]);
  expect(await second.take(OWNER)).toEqual([{ what: 'An entry of Rs 70', isStored: false }]);
  expect(JSON.parse(await readFile(join(folder, 'open-writes.json'), 'utf8'))).toEqual([]);
});
