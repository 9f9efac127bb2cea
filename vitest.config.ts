import react from '@vitejs/plugin-react'
import { defineConfig } from 'vitest/config'

export default defineConfig({
  plugins: [react()],
  test: {
    // Tests wait for what the program does, however slow the machine is.
    setupFiles: ['./tests/support/patience.ts'],
    expect: { poll: { timeout: 60_000 } },
    projects: [
      {
        extends: true,
        test: {
          name: 'unit',
          include: ['{bridge,main,renderer,services,shell,scripts}/**/*.test.{ts,tsx}'],
          testTimeout: 120_000,
          hookTimeout: 120_000,
        },
      },
      {
        extends: true,
        test: {
          // Each story starts the whole program with a browser of its own: a few side by side are enough.
          name: 'stories',
          include: ['tests/**/*.test.ts'],
          globalSetup: './tests/support/sign-in-once.ts',
          setupFiles: ['./tests/support/skip-the-shadows.ts', './tests/support/tell-what-was-seen.ts'],
          testTimeout: 300_000,
          hookTimeout: 300_000,
          maxWorkers: 3,
          sequence: { groupOrder: 1 },
        },
      },
    ],
  },
})
