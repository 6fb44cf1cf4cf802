import type { Reporter, TestCase } from 'vitest/node'

/** Names the tests that passed only when they were tried again: each of them fails for good some day. */
export default class SecondTries implements Reporter {
  private readonly tests: TestCase[] = []

  onTestCaseResult(test: TestCase) {
    if (test.diagnostic()?.flaky) this.tests.push(test)
  }

  onTestRunEnd() {
    for (const test of this.tests) {
      console.log(`Needed a second try: ${test.module.relativeModuleId} > ${test.fullName}`)
      // What went wrong at first.
      for (const error of test.result().errors ?? [])
        console.log(`  ${`${error.message}\n${error.diff ?? ''}`.split('\n', 12).join('\n  ')}`)
    }
  }
}
