import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'

/** What changes the world for all modules, such as another language or the sandbox, and what looks at the clock. */
const changesTheWorld =
  /stubGlobal|stubEnv|fake-indexeddb|setLocale|vi\.mock|useFakeTimers|globalThis\.\w+ =|performance\.now|from '.*(sandbox|test[A-Z]\w+\.ts)/

/** The tests that need a world of their own. All others share one, which saves loading every module again for each. */
export const testsAlone = ['src', 'scripts'].flatMap((folder) =>
  readdirSync(folder, { recursive: true, encoding: 'utf8' })
    .filter((name) => name.endsWith('.test.ts'))
    .map((name) => join(folder, name))
    .filter((path) => changesTheWorld.test(readFileSync(path, 'utf8'))),
)
