import react from '@vitejs/plugin-react'
import { defineConfig } from 'vitest/config'
import { BaseSequencer, type TestSpecification } from 'vitest/node'
import { LONGEST_WAIT_MS } from './tests/support/longest-wait.ts'

/** The tests of the commands take longer than any story: they begin first, or everybody waits for them at the end. */
class LongestStoryFirst extends BaseSequencer {
  override async sort(files: TestSpecification[]) {
    const sorted = await super.sort(files)
    const isLongest = ({ moduleId }: TestSpecification) => moduleId.endsWith('/tests/commands.test.ts')
    const others = sorted.filter((file) => !isLongest(file))
    const firstStory = others.findIndex(({ project }) => project.name === 'stories')
    return others.toSpliced(Math.max(firstStory, 0), 0, ...sorted.filter(isLongest))
  }
}

export default defineConfig({
  plugins: [react()],
  test: {
    setupFiles: ['./tests/support/patience.ts'],
    expect: { poll: { timeout: LONGEST_WAIT_MS } },
    sequence: { sequencer: LongestStoryFirst },
    projects: [
      {
        extends: true,
        test: {
          name: 'unit',
          include: ['{bridge,main,renderer,services,shell,scripts}/**/*.test.{ts,tsx}'],
          globalSetup: ['./tests/support/build-reader.ts'],
          // Nothing here takes long but what is waited for.
          testTimeout: 2 * LONGEST_WAIT_MS,
          hookTimeout: 120_000,
        },
      },
      {
        extends: true,
        test: {
          // Each story starts the whole program with a browser of its own: a few side by side are enough.
          name: 'stories',
          include: ['tests/**/*.test.ts'],
          globalSetup: ['./tests/support/build-first.ts', './tests/support/sign-in-once.ts'],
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
