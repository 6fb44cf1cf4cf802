/*
 * Checks `readZipEntries` on small archives made in memory: first what it yields, then what it
 * refuses. Most of the broken archives are the good one with a few bytes overwritten at a known
 * distance from a record's signature, so each case differs from a valid file in one respect.
 */
import { zipSync } from 'fflate'
import { expect, test } from 'vitest'
import { bytesSource } from './RangedSource.ts'
import { readZipEntries } from './readZipEntries.ts'
import { archiveOf } from './testArchive.ts'

/**
 * 60,000 bytes: stored without compression they span four slices of 16 KiB, so pieces have to be
 * joined.
 */
const long = 'abc'.repeat(20_000)
const archive = archiveOf({ a: long, b: '', other: 'x' })

/**
 * `c` is wanted but missing and `other` is there but not wanted; neither may show up in the
 * answer.
 */
async function read(bytes: Uint8Array, cap = 1_000_000) {
  const found: Record<string, string> = {}
  const text = new TextDecoder()
  const names = await readZipEntries(
    bytesSource(bytes),
    new Set(['a', 'b', 'c']),
    (name, piece) => {
      found[name] = (found[name] ?? '') + text.decode(piece)
    },
    cap,
  )
  return { names: [...names], ...found }
}

/** The archive with some bytes after a signature replaced. */
function patched(signature: number, at: number, ...bytes: number[]) {
  // The archive is shared by all tests, so only a copy may be changed.
  const copy = archive.slice()
  const view = new DataView(copy.buffer)
  let start = 0
  // Stops at the first match, which for entries and headers belongs to `a`.
  while (view.getUint32(start, true) !== signature) start++
  copy.set(bytes, start + at)
  return copy
}

const [entry, header, end] = [0x02014b50, 0x04034b50, 0x06054b50]

test('the wanted entries come out, empty and stored ones too', async () => {
  expect(await read(archive)).toEqual({ names: ['a', 'b'], a: long, b: '' })
  expect(await read(archiveOf({ a: long }, { level: 0 }))).toMatchObject({ a: long })
})

test('a comment may hold what looks like the end of the archive', async () => {
  // Searching from the back meets this record first. It claims no comment, yet 12 bytes follow its
  // 22, so it can't be the real end.
  const fake = [0x50, 0x4b, 5, 6, ...new Uint8Array(30)]
  const commented = Uint8Array.from([...patched(end, 20, fake.length), ...fake])
  expect(await read(commented)).toMatchObject({ a: long })
})

test.each([
  ['no archive', new Uint8Array(100), '表格文件不完整'],
  ['more entries than there are', patched(end, 10, 9), '表格目录不完整'],
  ['the sizes of a later format', patched(end, 16, 255, 255, 255, 255), '表格压缩格式暂不支持，请下载后打开'],
  ['an encrypted entry', patched(entry, 8, 1), '表格压缩格式暂不支持，请下载后打开'],
  ['an unknown compression', patched(entry, 10, 12), '表格压缩格式暂不支持，请下载后打开'],
  ['two names for one entry', patched(header, 30, 'z'.charCodeAt(0)), '表格目录不一致'],
  ['a wrong checksum', patched(entry, 16, 1, 2, 3, 4), '表格数据校验失败'],
  ['a length that is a lie', patched(entry, 24, 5, 0, 0, 0), '表格数据校验失败'],
])('%s is refused', async (_, bytes, text) => expect(read(bytes)).rejects.toThrow(text))

test('an archive that swells is stopped, whatever it says of itself', async () => {
  // Here the declared size alone exceeds the cap, so nothing needs to be unpacked.
  const zeros = zipSync({ a: new Uint8Array(5_000_000) })
  await expect(read(zeros)).rejects.toThrow('表格内容过于复杂，请下载后打开')
  const view = new DataView(zeros.buffer)
  let start = 0
  while (view.getUint32(start, true) !== entry) start++
  // Now the entry claims 10 bytes and passes that first check; the count of what really comes out
  // has to stop it, before size and checksum are compared.
  view.setUint32(start + 24, 10, true)
  await expect(read(zeros)).rejects.toThrow('表格内容过于复杂，请下载后打开')
})
