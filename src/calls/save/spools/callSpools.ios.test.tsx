/*
 * Runs PhoneSpools and the migration against a played iPhone whose disk is shared by all tests and
 * cleared of recordings before each one. put() lays files straight onto that disk, broken() makes
 * chosen folder operations reject with "busy", and migrated() runs a migration and returns its
 * result, its notifications and the stored record. The tests feed that result to PhoneSpools, as
 * the app does, to check that calls left behind are still found.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { playPhone } from '../../../../sandbox/shell/page/playPhone.ts'

const phone = playPhone('ios')
/**
 * Static imports run before any statement, so these modules are imported dynamically, once the
 * phone is in place.
 */
const { phoneFolder } = await import('#platform/plugins/filesystem.ts')
const { setLocale } = await import('#i18n/locale.ts')
const { memoryKeyValue } = await import('#platform/keyValue.ts')
const { migrateCallSpools } = await import('./migration.ts')
const { CallSpoolDeleteError, PhoneSpools } = await import('./PhoneSpools.ts')

const segmentBytes = 4 * 1024 ** 2
const data = phoneFolder('DATA')!
const library = phoneFolder('LIBRARY')!
const at = (folder: 'DATA' | 'LIBRARY', path = '') => phone.disk.within(folder, `call-spool/${path}`)!

beforeEach(async () => {
  setLocale('zh')
  for (const folder of ['DATA', 'LIBRARY'] as const) await phone.disk.remove(at(folder))
  // Segments are read by fetching a file's address, so fetch is answered from the played disk,
  // with 404 for what isn't there.
  vi.spyOn(window, 'fetch').mockImplementation(async (url) => {
    const file = await phone.addresses.find(String(url))
    return new Response(file ?? null, { status: file ? 200 : 404 })
  })
})

async function put(folder: 'DATA' | 'LIBRARY', path: string, bytes = 3) {
  const file = at(folder, path)
  await phone.disk.makeFolder(file.slice(0, file.lastIndexOf('/')))
  await phone.disk.write(file, new Blob([new Uint8Array(bytes)]))
}

/** The folder as it is, but for what breaks. */
const broken = (folder: typeof data, ...broken: (keyof typeof data)[]) => ({
  ...folder,
  ...Object.fromEntries(broken.map((name) => [name, () => Promise.reject(new Error('busy'))])),
})

async function migrated(from = data, to = library) {
  const store = memoryKeyValue()
  const notify = vi.fn()
  const result = await migrateCallSpools(from, to, { now: () => 7, store, notify })
  // Stays undefined when the migration had nothing to move and stored no record.
  const record = store.get('tovra.iosStorage.callSpool')
  return { result, notify, record: record && JSON.parse(record) }
}

test('a recording is kept in files that a later start counts, reads and deletes', async () => {
  // Five bytes more than a segment make two files. As 251 doesn't divide the segment size, the
  // second file starts at value 94, not 0, so mixed-up segments would show.
  const sound = Uint8Array.from({ length: segmentBytes + 5 }, (_, byte) => byte % 251)
  const spool = new PhoneSpools(library).create('call-0001')
  await spool.append(sound)
  await spool.finish()

  // A new instance shares nothing with the writer but the files, like a later start of the app.
  const later = new PhoneSpools(library)
  expect(await later.list()).toEqual(['call-0001'])
  expect(await later.count('call-0001')).toEqual({ pcmBytes: segmentBytes + 5, segments: 2 })
  expect([...(await later.readSegment('call-0001', 1))]).toEqual([...sound.slice(-5)])
  expect((await later.readSegment('call-0001', 0)).length).toBe(segmentBytes)

  await later.delete('call-0001')
  // The second deletion finds nothing and still has to succeed.
  await later.delete('call-0001')
  expect([await later.list(), await later.count('call-0001')]).toEqual([[], undefined])
})

test('what can’t be read now isn’t gone', async () => {
  await put('LIBRARY', 'call-0001/0000.pcm')
  // Segment 1 is missing and segment 2 is empty: the first is a loss, the second has an error of
  // its own.
  await put('LIBRARY', 'call-0001/0002.pcm', 0)
  const lost = { name: 'CallSaveSpoolLostError', message: '手机上的录音文件已丢失' }
  await expect(new PhoneSpools(library).readSegment('call-0001', 1)).rejects.toMatchObject(lost)
  // This call has no folder at all, so isGone has to climb to the listing of call-spool to prove
  // the absence.
  await expect(new PhoneSpools(library).readSegment('call-0009', 0)).rejects.toMatchObject(lost)
  await expect(new PhoneSpools(library).readSegment('call-0001', 2)).rejects.toThrow('手机上的录音段是空的')

  // With neither stat nor a listing, isGone climbs to the root and answers false. So even a call
  // that never existed is reported as unreadable, not as lost.
  const busy = new PhoneSpools(broken(library, 'list', 'stat', 'urlOf', 'removeFolder'))
  const unread = { name: 'Error', message: '读不了手机上的录音文件：busy' }
  await expect(busy.readSegment('call-0009', 0)).rejects.toMatchObject(unread)
  await expect(busy.count('call-0009')).rejects.toMatchObject(unread)
  await expect(busy.delete('call-0009')).rejects.toThrow(CallSpoolDeleteError)

  // The file is still on the disk, so a bad status alone must not turn into a loss.
  vi.mocked(window.fetch).mockResolvedValue(new Response(null, { status: 500 }))
  await expect(new PhoneSpools(library).readSegment('call-0001', 0)).rejects.toMatchObject({
    name: 'Error',
    message: '读取录音段失败：HTTP 500',
  })
})

test.each<[string, [number, number][], string]>([
  [
    'a missing file',
    [
      [0, segmentBytes],
      [1, segmentBytes],
      [3, 10],
    ],
    '手机上的录音段不连续：0003.pcm',
  ],
  [
    'a short file before another',
    [
      [0, 10],
      [1, 10],
    ],
    '手机上的录音段 0000.pcm 长度不对',
  ],
])('%s makes a hole, and that is no recording', async (_, files, message) => {
  for (const [index, bytes] of files) await put('LIBRARY', `call-0001/000${index}.pcm`, bytes)
  await expect(new PhoneSpools(library).count('call-0001')).rejects.toMatchObject({ message, terminal: true })
})

test.each(['abc', '../call-0001', 'call/0001'])('"%s" names no call, and no file is touched', async (id) => {
  const spools = new PhoneSpools(library)
  // Comparing the number of phone calls shows that the id is checked before any file is touched.
  // create throws at once, while the other two reject.
  const calls = phone.calls.length
  await expect(spools.delete(id)).rejects.toThrow('callId 形状不对')
  await expect(spools.count(id)).rejects.toThrow('callId 形状不对')
  expect(() => spools.create(id)).toThrow('callId 形状不对')
  expect(phone.calls.length).toBe(calls)
})

test('recordings leave the folder that the user sees', async () => {
  // With no old folder there is nothing to report, hence no record.
  expect(await migrated()).toMatchObject({ record: undefined, result: { uncertain: false } })
  await put('DATA', 'call-0001/0000.pcm', 5)
  const { result, notify, record } = await migrated()
  expect(result).toEqual({ moved: ['call-0001'], stuck: [], legacy: new Set(), uncertain: false })
  expect(record).toEqual({ at: 7, moved: ['call-0001'], stuck: [] })
  expect(notify).not.toHaveBeenCalled()
  expect(phone.disk.file(at('LIBRARY', 'call-0001/0000.pcm'))?.size).toBe(5)
  // The emptied root goes as well, not just the call's folder.
  expect(phone.disk.get(at('DATA'))).toBeUndefined()
})

test('one that can’t be moved is told, read and deleted where it is', async () => {
  await put('DATA', 'call-0001/0000.pcm', 5)
  // The sizes differ, 5 and 9 bytes, so that a count tells which copy was read.
  await put('LIBRARY', 'call-0001/0000.pcm', 9)
  const { result, notify } = await migrated()
  const reason = '新位置已有同名目录，未覆盖'
  expect(result.stuck).toEqual([{ callId: 'call-0001', reason }])
  const title = '有通话录音没能移出「文件」可见的目录'
  // The notification waits for the texts to load, so it may come after the migration has returned.
  await vi.waitFor(() =>
    expect(notify.mock.calls).toEqual([[title, `call-0001：${reason}`, 'call-spool-migrate']]),
  )
  const spools = new PhoneSpools(library, { folder: data, migration: async () => result })
  expect(await spools.count('call-0001')).toEqual({ pcmBytes: 5, segments: 1 })
  await spools.delete('call-0001')
  expect(phone.disk.get(at('DATA'))).toBeUndefined()
  // With the old copy gone, the same id now leads to the copy in the new place.
  expect(await spools.count('call-0001')).toEqual({ pcmBytes: 9, segments: 1 })
})

test('where nobody can look, recordings may lie in either place', async () => {
  await put('DATA', 'call-0001/0000.pcm', 5)
  await put('LIBRARY', 'call-0002/0000.pcm', 9)
  // Only the migration gets the folder that can't be listed; PhoneSpools below gets the working
  // one and can find the call itself.
  const { result } = await migrated(broken(data, 'list'))
  expect(result).toMatchObject({ uncertain: true, legacyRootError: '老位置的录音目录读不了：busy' })
  const spools = new PhoneSpools(library, { folder: data, migration: async () => result })
  // Names from the new place come first, then those from the old one.
  expect(await spools.list()).toEqual(['call-0002', 'call-0001'])
  expect(await spools.count('call-0001')).toEqual({ pcmBytes: 5, segments: 1 })
  expect(await spools.count('call-0002')).toEqual({ pcmBytes: 9, segments: 1 })
})
