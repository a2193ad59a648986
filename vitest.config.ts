import { defineConfig } from 'vitest/config';
import { BaseSequencer, type TestSpecification } from 'vitest/node';

// Real windows and browsers now and then miss their moment on a machine that is busy with all tests at once.
// Random tests turn this off for themselves, and lint sees that they do.
const retry = process.env.CI ? 2 : 0;

// How long `expect.poll` keeps looking. By itself it gives up after a second, which a busy machine can miss.
const expect = { poll: { timeout: 20_000 } };

/** They take more than a minute each. */
const LONGEST =
  /tests\/(everyPage|restoredEverywhere|pages\/shell|figures|tillInSight|shell|tours|damaged|restore|openCart)\.test/;

/** Begins with the longest files: one that started last would run alone. By itself Vitest goes by their size. */
class LongestFirst extends BaseSequencer {
  override async sort(files: TestSpecification[]): Promise<TestSpecification[]> {
    const isLong = ({ moduleId }: TestSpecification): number => Number(LONGEST.test(moduleId));
    return (await super.sort(files)).toSorted((one, other) => isLong(other) - isLong(one));
  }
}

export default defineConfig({
  resolve: { tsconfigPaths: true },
  test: {
    globalSetup: 'tests/packagedBrowser.ts',
    sequence: { sequencer: LongestFirst },
    projects: [
      {
        extends: true,
        test: {
          name: 'unit',
          setupFiles: 'tests/randomCases.ts',
          include: [
            'src/**/*.test.ts',
            'scripts/**/*.test.ts',
            'tests/shops/*.test.ts',
            'renderer/src/**/*.test.{ts,tsx}',
          ],
          testTimeout: 30_000,
          retry,
          expect,
          sequence: { groupOrder: 1 },
        },
      },
      {
        // The built program, driven through a real browser.
        extends: true,
        test: {
          name: 'browser',
          globalSetup: 'tests/builtProgram.mjs',
          retry,
          expect,
          include: ['tests/{,pages/}*.test.ts'],
          testTimeout: 120_000,
          hookTimeout: 120_000,
          maxWorkers: 5,
          sequence: { groupOrder: 2 },
        },
      },
    ],
  },
});
