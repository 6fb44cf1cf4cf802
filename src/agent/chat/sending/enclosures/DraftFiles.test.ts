import { expect, test, vi } from 'vitest'
import { memoryFiles } from '#agent/chat/testComputer.ts'
import type { PickedMedia } from '#media/picker/handles/PickedMedia.ts'
import { ManualClock, settled } from '#platform/manualClock.ts'
import { RelayLinkError } from '#relay/errors.ts'
import { heldReply } from '#relay/testRelay.ts'
import { DraftFiles, isUploading, UnfitFile } from './DraftFiles.ts'

const file = (name: string, content = name) => new File([content], name, { type: 'text/plain' })

/** What a phone keeps from one opening of the composer to the next, and how its uploads go. */
function composer() {
  const clock = new ManualClock()
  const kept = memoryFiles()
  const uploads: string[] = []
  const state = { isInReach: true, hasLink: true, road: Promise.resolve() }
  let ids = 0
  const open = (sent: readonly string[] = []) =>
    new DraftFiles({
      kept,
      sent: async () => sent,
      key: 'demo|s1',
      clock,
      newId: () => `f${++ids}`,
      isInReach: () => state.isInReach,
      async upload(upload, { signal }) {
        uploads.push(upload.name)
        if (!state.hasLink) throw new RelayLinkError('连接已断开')
        if (upload.name === 'huge') throw new UnfitFile('文件过大（>2GB）')
        signal.throwIfAborted()
        await state.road
        return `/inbox/${upload.name}`
      },
    })
  const load = () => kept.load('demo|s1')
  return { clock, open, load, uploads, state }
}

/** The same after a conversation was left while the computer took a file. */
async function leftWhileUploading() {
  const phone = composer()
  const { reply, give } = heldReply<void>()
  phone.state.road = reply
  const files = phone.open()
  const close = files.start()
  files.attachFilesForHost([file('a.txt')])
  await settled()
  close()
  return { ...phone, give }
}

const refs = (files: DraftFiles) => files.snapshot().files.map(({ ref }) => ref)

test('files are uploaded at once, and what is sent is kept until it is safe', async () => {
  const { open, load } = composer()
  const files = open()
  files.start()
  files.attachFilesForHost([file('a.txt'), file('b.txt')])
  await settled()
  expect(refs(files)).toEqual(['/inbox/a.txt', '/inbox/b.txt'])
  const taken = files.take()
  expect([refs(files), (await load()).length]).toEqual([[], 2])
  // The conversation is opened again while a message that names the first one leaves.
  const next = open(['/inbox/a.txt'])
  next.start()
  await settled()
  expect([refs(next), (await load()).length]).toEqual([['/inbox/b.txt'], 1])
  files.letGo(taken.map(({ id }) => id))
  expect(await load()).toEqual([])
})

test('an upload that the page didn’t live to finish goes on when the conversation is opened again', async () => {
  const { clock, open, uploads, state } = composer()
  Object.assign(state, { isInReach: false, hasLink: false })
  const files = open()
  const close = files.start()
  files.attachFilesForHost([file('a.txt')])
  await clock.advance(60_000)
  expect(files.snapshot().files.map(isUploading)).toEqual([true])
  close()
  Object.assign(state, { isInReach: true, hasLink: true })
  uploads.length = 0
  await clock.advance(60_000)
  expect(uploads).toEqual([])

  const next = open()
  next.start()
  await settled()
  expect([refs(next), uploads]).toEqual([['/inbox/a.txt'], ['a.txt']])
})

test.each([
  ['after that', false],
  ['before that', true],
])(
  'a file that arrives although its conversation was left isn’t uploaded again when it is opened %s',
  async (_, isEarly) => {
    const { give, open, uploads } = await leftWhileUploading()
    const next = open()
    if (isEarly) next.start()
    await settled()
    give()
    await settled()
    if (!isEarly) next.start()
    await settled()
    expect([refs(next), uploads]).toEqual([['/inbox/a.txt'], ['a.txt']])
  },
)

test('a file that is taken out while its earlier upload still goes on doesn’t come back', async () => {
  const { give, load, open } = await leftWhileUploading()
  const next = open()
  next.start()
  await settled()
  next.remove(['f1'])
  give()
  await settled()
  expect([next.snapshot().files, await load()]).toEqual([[], []])
})

const libraryVideo = () => {
  const release = vi.fn()
  const video = { id: 'v', kind: 'video', source: 'library', name: 'a.mp4', mime: 'video/mp4', size: 9 }
  return { attachment: { ...video, release, readFile: vi.fn() } as unknown as PickedMedia, release }
}
const hugeFile = () => ({
  attachment: Object.defineProperty(file('a.mp4'), 'size', { value: 300 * 1024 * 1024 }),
  release: vi.fn(),
})

test.each([
  ['a video of the phone’s library', libraryVideo, 1],
  ['a file that would fill the phone', hugeFile, 0],
])(
  '%s is missed when the conversation was left during its upload, and its message learns that',
  async (_, make, releases) => {
    const { clock, open, state } = composer()
    const files = open()
    const leave = files.start()
    state.hasLink = false
    const { attachment, release } = make()
    files.attachFilesForHost([attachment, file('b.txt')])
    const sent = files.take().map(({ id }) => id)
    await clock.advance(100)
    leave()
    expect(release).toHaveBeenCalledTimes(releases)

    state.hasLink = true
    const next = open(sent)
    next.start()
    const arrivals = await Promise.allSettled(sent.map((id) => next.arrive(id)))
    expect(arrivals).toMatchObject([
      { reason: { message: '没有传完，请移除后重新添加' } },
      { value: '/inbox/b.txt' },
    ])
    expect(next.snapshot().files).toEqual([])
  },
)

test('a file that can’t be sent says why and stays, also when its message comes back', async () => {
  const { open } = composer()
  const files = open()
  files.start()
  files.attachFilesForHost([file('huge'), file('a.txt')])
  const taken = files.take()
  expect(files.snapshot().files).toEqual([])
  await expect(files.arrive('f1')).rejects.toThrow('文件过大（>2GB）')
  files.restore(taken)
  await settled()
  expect(files.snapshot().files).toMatchObject([{ error: '文件过大（>2GB）' }, { ref: '/inbox/a.txt' }])
  expect(files.take()).toHaveLength(1)
  expect(files.snapshot().files).toHaveLength(1)
})

test('a file that is taken out is forgotten, and not uploaded', async () => {
  const { clock, open, load, state } = composer()
  state.hasLink = false
  const files = open()
  files.start()
  files.attachFilesForHost([file('a.txt')])
  files.remove(['f1'])
  state.hasLink = true
  await clock.advance(60_000)
  expect([files.snapshot().files, await load()]).toEqual([[], []])
})
