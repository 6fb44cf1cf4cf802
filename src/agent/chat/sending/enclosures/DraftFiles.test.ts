import { expect, test, vi } from 'vitest'
import { memoryFiles } from '#agent/chat/testComputer.ts'
import type { PickedMedia } from '#media/picker/handles/PickedMedia.ts'
import { memoryKeyValue } from '#platform/keyValue.ts'
import { ManualClock, settled } from '#platform/manualClock.ts'
import { RelayLinkError } from '#relay/errors.ts'
import { heldReply } from '#relay/testRelay.ts'
import { ComposerDraft } from '../ComposerDraft.ts'
import { DraftFiles, isUploading, UnfitFile } from './DraftFiles.ts'

const file = (name: string, content = name) => new File([content], name, { type: 'text/plain' })

/** What a phone keeps from one opening of the composer to the next, and how its uploads go. */
function composer() {
  const clock = new ManualClock()
  const kept = memoryFiles()
  const uploads: string[] = []
  const state = { isInReach: true, hasLink: true, road: Promise.resolve() }
  let ids = 0
  const open = () =>
    new DraftFiles({
      kept,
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
  expect(await files.arrive()).toBe(true)
  expect(refs(files)).toEqual(['/inbox/a.txt', '/inbox/b.txt'])
  const taken = files.take()
  expect([refs(files), (await load()).length]).toEqual([[], 2])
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
  '%s is missed when the conversation was left during its upload, and its message waits',
  async (_, make, releases) => {
    const { clock, open, state } = composer()
    const storage = memoryKeyValue()
    const write = () => new ComposerDraft(storage, 'draft', 'demo', undefined, open())
    const draft = write()
    const leave = draft.start()
    state.hasLink = false
    const { attachment, release } = make()
    draft.addFiles([attachment, file('b.txt')])
    void draft.filesArrive()
    await clock.advance(100)
    leave()
    expect(release).toHaveBeenCalledTimes(releases)

    state.hasLink = true
    const next = write()
    next.start()
    expect(await next.isOwed()).toBe(false)
    await settled()
    expect(next.snapshot().files).toMatchObject([
      { name: 'a.mp4', error: '没有传完，请移除后重新添加' },
      { ref: '/inbox/b.txt' },
    ])
  },
)

test('a file that can’t be sent says why and stays; the message waits for the user', async () => {
  const { open } = composer()
  const files = open()
  files.start()
  files.attachFilesForHost([file('huge'), file('a.txt')])
  expect(await files.arrive()).toBe(false)
  await settled()
  expect(files.snapshot()).toMatchObject({
    sendWhenUploaded: false,
    files: [{ error: '文件过大（>2GB）' }, { ref: '/inbox/a.txt' }],
  })
  expect(files.take()).toHaveLength(1)
  expect(files.snapshot().files).toHaveLength(1)
})

test('a file that is taken out keeps the message back, and is forgotten', async () => {
  const { clock, open, load, state } = composer()
  state.hasLink = false
  const files = open()
  files.start()
  files.attachFilesForHost([file('a.txt')])
  const arrival = files.arrive()
  files.remove(['f1'])
  expect(await arrival).toBe(false)
  state.hasLink = true
  await clock.advance(60_000)
  expect([files.snapshot().files, await load()]).toEqual([[], []])
})

test('a message that was sent before its files had arrived is still owed when the page comes back', async () => {
  const { clock, open, state } = composer()
  const storage = memoryKeyValue()
  const write = () => {
    const files = open()
    return { close: files.start(), draft: new ComposerDraft(storage, 'draft', 'demo', undefined, files) }
  }
  const { close, draft } = write()
  state.hasLink = false
  draft.addFiles([file('a.txt')])
  const taps = [draft.filesArrive(), draft.filesArrive()]
  await clock.advance(100)
  close()
  expect(await Promise.all(taps)).toEqual([false, false])

  state.hasLink = true
  const next = write().draft
  expect(await next.isOwed()).toBe(true)
  expect(await next.filesArrive()).toBe(true)
  expect(await next.isOwed()).toBe(false)
})

test('a message that waits for its files in two windows leaves from one of them', async () => {
  const { clock, open, state } = composer()
  const storage = memoryKeyValue()
  const write = () => {
    const files = open()
    files.start()
    return new ComposerDraft(storage, 'draft', 'demo', undefined, files)
  }
  state.hasLink = false
  const here = write()
  here.addFiles([file('a.txt')])
  const there = write()
  await settled()
  const arrivals = [here, there].map((draft) => draft.filesArrive())
  state.hasLink = true
  await clock.advance(3000)
  expect((await Promise.all(arrivals)).filter(Boolean)).toHaveLength(1)
})

test('a message that is left before its picture is ready waits for the user', async () => {
  const { open, state } = composer()
  state.hasLink = false
  const storage = memoryKeyValue()
  const draft = new ComposerDraft(storage, 'draft', 'demo', undefined, open())
  const leave = draft.start()
  draft.addFiles([file('a.txt')])
  void draft.filesArrive()
  draft.expectPictures(new Promise(() => {}))
  leave()
  expect(await new ComposerDraft(storage, 'draft', 'demo', undefined, open()).isOwed()).toBe(false)
})
