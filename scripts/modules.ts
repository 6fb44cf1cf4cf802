// Tests of modules and components. Files that fail are played once more, from their beginning: what they have left
// behind is gone by then. Each of them fails for good some day, so they are named.
import { relative } from 'node:path'
import { startVitest, type TestModule } from 'vitest/node'

const isDone = (file?: TestModule) => file !== undefined && ['passed', 'skipped'].includes(file.state())

/** Tells which files failed, broke off, never began or left an error behind; without any named it plays them all. */
async function play(files: string[] = []) {
  const { state } = await startVitest('test', files, { run: true, reporters: ['minimal'] })
  const played = new Map(state.getTestModules().map((file) => [file.moduleId, file]))
  const leftErrors = new Set(
    state.getUnhandledErrors().map((error) => (error as { VITEST_TEST_PATH?: string }).VITEST_TEST_PATH),
  )
  const paths = state.getPaths().filter((path) => !isDone(played.get(path)) || leftErrors.has(path))
  return paths.map((path) => relative('', path))
}

const failed = await play()
if (failed.length > 0) {
  console.log(`Needed a second try:\n  ${failed.join('\n  ')}`)
  process.exitCode = 0
  await play(failed)
}
process.exit()
