import { expect, test, vi } from 'vitest'
import { settled } from '#platform/manualClock.ts'
import { AttachedFile, type FileFacts, type FileRoad } from './AttachedFile.ts'

function roadTo(name: string, facts: FileFacts) {
  let arrive = (_note?: string) => {}
  const bring = vi.fn<FileRoad['bring']>(() => new Promise((resolve) => (arrive = resolve)))
  const road = { name, goneText: '文件已过期', look: vi.fn(async () => facts), preview: vi.fn(), bring }
  return { road, arrive: (note?: string) => arrive(note) }
}

test('a file that the app can show is shown, however often it is tapped', async () => {
  const { road } = roadTo('a.pdf', { size: 1000 })
  const file = new AttachedFile()
  await Promise.all([file.open(road), file.open(road)])
  expect([road.look, road.preview, road.bring].map(({ mock }) => mock.calls.length)).toEqual([1, 1, 0])
})

test('a file that nobody could tell of at first is shown once somebody can', async () => {
  const { road } = roadTo('a.pdf', { size: 1000 })
  const file = new AttachedFile()
  road.look.mockResolvedValueOnce({})
  await file.look(road)
  void file.open(road)
  await settled()
  expect([road.preview, road.bring].map(({ mock }) => mock.calls.length)).toEqual([1, 0])
})

test('another one is fetched once, and says what went wrong', async () => {
  const { road, arrive } = roadTo('a.zip', { size: 1000 })
  const file = new AttachedFile()
  void file.open(road)
  await settled()
  void file.open(road)
  road.bring.mock.lastCall![1](40)
  expect(file.snapshot().percent).toBe(40)
  arrive('下载失败')
  await settled()
  expect([road.bring.mock.calls.length, file.snapshot()]).toMatchObject([1, { note: '下载失败' }])
  expect(file.snapshot().percent).toBeUndefined()
})

test('a fetch that the user gives up changes nothing any more', async () => {
  const { road, arrive } = roadTo('a.zip', {})
  const file = new AttachedFile()
  void file.open(road)
  await settled()
  file.cancel('已取消下载')
  const [, progress, signal] = road.bring.mock.lastCall!
  progress(90)
  arrive('失败')
  await settled()
  expect([signal.aborted, file.snapshot().note, file.snapshot().percent]).toEqual([
    true,
    '已取消下载',
    undefined,
  ])
})

test('whoever has gone on before its size was known isn’t called back, and nothing is fetched once they left', async () => {
  const seen = roadTo('a.pdf', { size: 1000 }).road
  const file = new AttachedFile()
  await file.open(seen, () => false)
  expect(seen.preview).not.toHaveBeenCalled()

  const { road } = roadTo('a.zip', { size: 1000 })
  const left = new AttachedFile()
  const opening = left.open(road)
  left.cancel()
  await opening
  expect(road.bring).not.toHaveBeenCalled()
})

test('a file that nobody keeps any more isn’t asked for', async () => {
  const { road } = roadTo('a.pdf', { gone: true })
  const file = new AttachedFile()
  await file.open(road)
  expect([file.snapshot().note, road.bring.mock.calls]).toEqual(['文件已过期', []])
})
