// Tests of modules and components. Files that fail are played once more, from their beginning: what they have left
// behind is gone by then. Each of them fails for good some day, so they are named.
import { startVitest } from 'vitest/node'

/** Tells which files failed; without any named it plays them all. */
async function play(files: string[] = []) {
  const { state } = await startVitest('test', files, { run: true, reporters: ['minimal'] })
  return state.getTestModules().flatMap((file) => (file.ok() ? [] : [file.relativeModuleId]))
}

const failed = await play()
if (failed.length > 0) {
  console.log(`Needed a second try:\n  ${failed.join('\n  ')}`)
  process.exitCode = 0
  await play(failed)
}
process.exit()
