/*
 * Runs the cleanup over a folder that is only an array of names, with a store in memory and a
 * clock fixed at 7. The helper gives back the names that are left and the stored report, so that
 * each test can check what was deleted together with what was told about it.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { memoryKeyValue } from '#platform/keyValue.ts'
import { cleanLegacyMirrorOnce } from './legacyMirror.ts'

const legacy = 'tovra_mobile_mirrorSQLite.db'
const inLibrary = `/app/Library/CapacitorDatabase/${legacy}`

beforeEach(() => {
  vi.spyOn(console, 'info').mockImplementation(() => {})
  vi.spyOn(console, 'warn').mockImplementation(() => {})
})

async function clean(file: string | undefined, names: string[], locked: string[] = []) {
  const storage = memoryKeyValue()
  const documents = {
    list: async () => [...names],
    // The caller's array itself is changed, so the names returned later show what is left; a
    // locked name throws and stays.
    async remove(name: string) {
      if (locked.includes(name)) throw new Error('locked')
      names.splice(names.indexOf(name), 1)
    },
  }
  await cleanLegacyMirrorOnce(
    { query: async () => [{ seq: 0, name: 'main', file }] },
    { documents, storage, now: () => 7 },
  )
  const report = storage.get('tovra.iosStorage.mirrorCleanup')
  return { names, report: report && JSON.parse(report) }
}

test('removes the old database and nothing else', async () => {
  expect(await clean(inLibrary, ['notes.txt', legacy, `${legacy}-wal`])).toEqual({
    names: ['notes.txt'],
    report: { at: 7, status: 'done', dbPath: inLibrary, removed: [legacy, `${legacy}-wal`] },
  })
})

// Nothing is stored in this case, so report is undefined, which toEqual treats like a missing key.
test('reports nothing when there is nothing to remove', async () => {
  expect(await clean(inLibrary, ['notes.txt'])).toEqual({ names: ['notes.txt'] })
})

test.each([`/app/Documents/${legacy}`, undefined])('leaves the database in use alone (%s)', async (file) => {
  const { names, report } = await clean(file, [legacy])
  expect(names).toEqual([legacy])
  expect(report).toMatchObject({
    status: 'skipped',
    removed: [],
    reason: expect.stringContaining(file ?? '路径未知'),
  })
})

// The main file fails first and the -shm file still goes, so one failure doesn't end the loop.
test('tells which files stayed and why', async () => {
  const { report } = await clean(inLibrary, [legacy, `${legacy}-shm`], [legacy])
  expect(report).toEqual({
    at: 7,
    status: 'failed',
    dbPath: inLibrary,
    removed: [`${legacy}-shm`],
    reason: `Documents 里还有老镜像库：${legacy}（${legacy}：locked）`,
  })
})
