import { defineConfig } from 'vitest/config'
import type { Reporter, TestModule } from 'vitest/node'

/** Ends the run with the one line that continuous integration reads. */
const closingLine: Reporter = {
  onTestRunEnd(modules: readonly TestModule[], errors: readonly unknown[]) {
    const tests = modules.flatMap((module) => [...module.children.allTests()])
    const count = (state: string) => tests.filter((test) => test.result().state === state).length
    const brokenFiles = modules.filter(
      (module) => module.state() === 'failed' && module.errors().length > 0,
    ).length
    process.on('exit', () =>
      console.log(
        `${count('passed')} passed, ${count('failed') + brokenFiles + errors.length} failed, ${count('skipped')} skipped`,
      ),
    )
  },
}

export default defineConfig({
  test: {
    include: ['{packages,tools,tests}/**/*.test.{ts,tsx}'],
    reporters: ['default', closingLine],
    testTimeout: 30_000,
    hookTimeout: 120_000,
  },
})
