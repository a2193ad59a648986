import { defineConfig } from 'vitest/config';

export default defineConfig({
  test: {
    projects: [
      {
        test: {
          name: 'unit',
          include: ['src/**/*.test.ts', 'renderer/src/**/*.test.{ts,tsx}'],
          testTimeout: 30_000,
          sequence: { groupOrder: 1 },
        },
      },
      {
        // The built program, driven through a real browser.
        test: { name: 'browser', include: ['tests/**/*.test.ts'], testTimeout: 120_000, hookTimeout: 120_000, maxWorkers: 3, sequence: { groupOrder: 2 } },
      },
    ],
  },
});
