/*
 * Compares a full start of the database, checks included, to merely opening the same file. The
 * result is the median of 15 ratios, each from two medians taken one right after the other.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { openConnection } from '#main/db/connection';
import { closeDatabase, databasePath, initDatabase } from '#main/db/database';
import { median, medianTime, type Benchmark } from './benchmark';

const log = { info() {}, warn: console.warn };

export const benchmarks: Benchmark[] = [
  {
    name: 'open and check an up-to-date database / open it',
    limit: 2,
    async measure() {
      const folder = mkdtempSync(join(tmpdir(), 'tavo-bench-'));
      const start = () => {
        initDatabase(folder, log);
        closeDatabase();
      };
      try {
        // The first start makes the database, so that the timed ones find it there and up to date.
        start();
        // By turns, so that whatever else keeps the machine busy slows both.
        const ratios: number[] = [];
        for (let turn = 0; turn < 15; turn++) {
          const checked = await medianTime(start);
          ratios.push(checked / (await medianTime(() => openConnection(databasePath(folder)).close())));
        }
        return median(ratios);
      } finally {
        rmSync(folder, { recursive: true });
      }
    },
  },
];
