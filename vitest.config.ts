import { defineConfig } from 'vitest/config';

// Real windows and browsers now and then miss their moment on a machine that is busy with all tests at once.
const retry = process.env.CI ? 2 : 0;

export default defineConfig({
  test: {
    projects: [
      {
        test: {
          name: 'unit',
          include: ['src/**/*.test.ts', 'renderer/src/**/*.test.{ts,tsx}'],
          testTimeout: 30_000,
          retry,
          sequence: { groupOrder: 1 },
        },
      },
      {
        // The built program, driven through a real browser.
        test: { name: 'browser', retry, include: ['tests/**/*.test.ts'], testTimeout: 120_000, hookTimeout: 120_000, maxWorkers: 3, sequence: { groupOrder: 2 } },
      },
    ],
  },
});
