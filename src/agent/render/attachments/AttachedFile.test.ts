/*
 * Checks what a tap on a file leads to, with a fake road in place of the relay or the computer.
 * The tests count calls to `look`, `preview` and `bring`, and read the text left in `trouble`. The
 * names matter: `a.pdf` takes the way of a file that can be shown, `a.zip` that of one to be
 * saved.
 */
import { expect, test, vi } from 'vitest'
import { AttachedFile, type FileFacts, type FileRoad } from './AttachedFile.ts'

function roadTo(name: string, facts: FileFacts) {
  const bring = vi.fn<FileRoad['bring']>(async () => undefined)
  return { name, key: name, goneText: '文件已过期', look: vi.fn(async () => facts), preview: vi.fn(), bring }
}

/** A file whose card is in sight until `leave`. */
function cardFile() {
  const file = new AttachedFile()
  // The empty subscriber plays the drawn card: `open` drops a preview once `trouble` is no longer
  // seen.
  return { file, leave: file.trouble.subscribe(() => {}) }
}

test('a file that the app can show is shown, however often it is tapped', async () => {
  const road = roadTo('a.pdf', { size: 1000 })
  const { file } = cardFile()
  // The second tap comes while the first still waits for `look`, so it returns at once.
  await Promise.all([file.open(road), file.open(road)])
  expect([road.look, road.preview, road.bring].map(({ mock }) => mock.calls.length)).toEqual([1, 1, 0])
})

test('a file that nobody could tell of at first is shown once somebody can', async () => {
  const road = roadTo('a.pdf', { size: 1000 })
  const { file } = cardFile()
  // Empty facts have neither a size nor `gone`, so they don't count as known and `open` looks
  // again.
  road.look.mockResolvedValueOnce({})
  await file.look(road)
  await file.open(road)
  expect([road.preview, road.bring].map(({ mock }) => mock.calls.length)).toEqual([1, 0])
})

test('another one is brought, and says what went wrong until the next try', async () => {
  const road = roadTo('a.zip', { size: 1000 })
  road.bring.mockResolvedValueOnce('下载失败')
  const { file } = cardFile()
  await file.open(road)
  expect(file.trouble.snapshot().text).toBe('下载失败')
  // The second try clears the old text before it brings the file.
  await file.open(road)
  expect(file.trouble.snapshot().text).toBeUndefined()
})

test.each([
  ['a preview that still waits ends', 'a.pdf', 0],
  ['a file that is to be saved comes all the same', 'a.zip', 1],
])('when its card is left, %s', async (_, name, brought) => {
  const road = roadTo(name, { size: 1000 })
  const { file, leave } = cardFile()
  const opening = file.open(road)
  // Leaves before `look` has answered, as `open` checks for a viewer only after that.
  leave()
  await opening
  expect([road.preview, road.bring].map(({ mock }) => mock.calls.length)).toEqual([0, brought])
})

test('whoever has gone on before its size was known isn’t called back', async () => {
  const road = roadTo('a.pdf', { size: 1000 })
  await cardFile().file.open(road, () => false)
  expect(road.preview).not.toHaveBeenCalled()
})

test('a file that nobody keeps any more isn’t asked for', async () => {
  const road = roadTo('a.pdf', { gone: true })
  const { file } = cardFile()
  await file.open(road)
  expect([file.trouble.snapshot().text, road.bring.mock.calls]).toEqual(['文件已过期', []])
})
