/*
 * Drives DraftFiles through a simulated phone on which files are attached, uploaded, taken for a
 * message, restored or removed while the composer is closed and reopened or the app ends. The
 * phone's store and its switches for reach and link outlive each DraftFiles, so a test can follow
 * one file from one opening to the next. Uploads can be held on a promise, which lets a test act
 * while the computer is still taking a file.
 */
import { expect, test } from 'vitest'
import { memoryFiles } from '#agent/chat/testComputer.ts'
import { pickedFromAlbum } from '#media/picker/handles/albumPick.ts'
import type { Attachment } from '#media/picker/handles/attachments.ts'
import { ManualClock, settled } from '#platform/manualClock.ts'
import { RelayLinkError } from '#relay/errors.ts'
import { heldReply } from '#relay/testRelay.ts'
import { DraftFiles, isUploading, type PendingFileEntry, UnfitFile } from './DraftFiles.ts'

const file = (name: string, content = name) => new File([content], name, { type: 'text/plain' })

/** What a phone keeps from one opening of the composer to the next, and how its uploads go. */
function composer() {
  const clock = new ManualClock()
  // Read anew by each open() and load(), because restart() replaces it.
  let kept = memoryFiles()
  const uploads: string[] = []
  const signals = new Map<string, AbortSignal>()
  const state = {
    isInReach: true,
    hasLink: true,
    road: Promise.resolve(),
    // Replaced by the onPercent of whichever upload began last, so a test can report progress in
    // its name.
    tellPercent: (_: number) => {},
    isBrokenOff: (name: string) => signals.get(name)?.aborted,
  }
  // Counts on across openings, so no id is given twice; the first file attached is 'f1', which
  // some tests name directly.
  let ids = 0
  const open = (sent: readonly string[] = []) =>
    new DraftFiles({
      kept,
      // What leaving messages hold: the tests name a file by its ref or by its id.
      sent: async () => sent,
      key: 'demo|s1',
      clock,
      newId: () => `f${++ids}`,
      isInReach: () => state.isInReach,
      async upload(upload, { onPercent, signal }) {
        // Noted before anything can fail, so the list counts attempts and not arrivals.
        uploads.push(upload.name)
        signals.set(upload.name, signal)
        state.tellPercent = onPercent
        // A lost link leaves the file uploading, to be tried again, whereas UnfitFile below stays
        // with it as its error.
        if (!state.hasLink) throw new RelayLinkError('连接已断开')
        if (upload.name === 'huge') throw new UnfitFile('文件过大（>2GB）')
        // Looked at before the wait and not after it: an upload that already hangs on the road
        // arrives even if its signal is aborted meanwhile.
        signal.throwIfAborted()
        await state.road
        return `/inbox/${upload.name}`
      },
    })
  const load = () => kept.load('demo|s1')
  /** The app has ended: only what the phone has stored is still there. */
  const restart = () => {
    // Another object over the same stored content, so whatever is remembered by the identity of
    // the old one isn't found any more.
    kept = { ...kept }
  }
  return { clock, open, load, restart, uploads, state }
}

/** A composer whose conversation was left while the computer took a file. */
async function leftWhileUploading() {
  const phone = composer()
  const { reply, give } = heldReply<void>()
  phone.state.road = reply
  const files = phone.open()
  const close = files.start()
  files.attachFilesForHost([file('a.txt')])
  // The upload has to be under way before close(), or there would be nothing to leave behind.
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
  // Taking empties the draft, but both rows stay stored until letGo() is called for them.
  expect([refs(files), (await load()).length]).toEqual([[], 2])
  // The conversation is opened again while a message that names the first one leaves.
  const next = open(['/inbox/a.txt'])
  next.start()
  await settled()
  // The leaving message names a.txt, so its row goes. Nothing names b.txt, so it returns to the
  // draft: one row of two is left.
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
  // Emptied so that an entry after this line could only come from the closed composer trying
  // again.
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
    // The second opening starts either while the first upload still hangs or after it has arrived.
    // In both cases a.txt may appear in uploads just once.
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
  // The reopened composer knows the file by the id from the first opening. The upload that ends
  // afterwards must not write its row back.
  next.remove(['f1'])
  give()
  await settled()
  expect([next.snapshot().files, await load()]).toEqual([[], []])
})

const albumVideo = (): Attachment => {
  const exportOptions = { mode: 'original', stripGps: true, video: 'standard' } as const
  return pickedFromAlbum({ id: 'v', kind: 'video', size: 9, addedAt: 7, exportOptions })
}
/**
 * Only the reported size is large, 300 * 1024 * 1024 = 314,572,800 bytes; the content is the eight
 * letters of its name. That name isn't 'huge', so the upload above doesn't refuse it.
 */
const hugeFile = () => Object.defineProperty(file('huge.mp4'), 'size', { value: 300 * 1024 * 1024 })

test.each([
  ['a video of the phone’s album', albumVideo],
  ['a file that would fill the phone', hugeFile],
])('%s that a message waits for goes on when the conversation is left', async (_, make) => {
  const { open, state, uploads } = composer()
  const { reply, give } = heldReply<void>()
  state.road = reply
  const files = open()
  const leave = files.start()
  files.attachFilesForHost([make()])
  // Taken before the upload ends, so the message has no ref yet and waits for the file by its id.
  const [{ id }] = files.take() as [PendingFileEntry]
  await settled()
  leave()
  const next = open([id])
  next.start()
  await settled()
  // This reaches the upload that the first opening began, yet the second one has to show the 40
  // percent.
  state.tellPercent(40)
  expect(next.snapshot().sent).toMatchObject([{ id, percent: 40 }])
  give()
  expect([await next.arrive(id), uploads.length]).toEqual([`/inbox/${uploads[0]}`, 1])
})

test.each([
  ['read from the album anew', albumVideo, { value: '/inbox/VID_7.mp4' }],
  ['missed where the phone has no copy', hugeFile, { reason: { message: '没有传完，请移除后重新添加' } }],
])('after the app has ended during its upload a large file is %s', async (_, make, outcome) => {
  const { clock, open, restart, state } = composer()
  const files = open()
  files.start()
  state.hasLink = false
  // The small b.txt goes along to show that a file the phone has a copy of survives the same
  // restart.
  files.attachFilesForHost([make(), file('b.txt')])
  const sent = files.take().map(({ id }) => id)
  await clock.advance(100)

  restart()
  state.hasLink = true
  const next = open(sent)
  next.start()
  // One arrival may reject, so allSettled keeps both outcomes, in the order of the sent ids.
  const arrivals = await Promise.allSettled(sent.map((id) => next.arrive(id)))
  expect(arrivals).toMatchObject([outcome, { value: '/inbox/b.txt' }])
  expect(next.snapshot().files).toEqual([])
})

test('the upload of a sent file isn’t broken off when its conversation is left', async () => {
  const { open, state } = composer()
  const { reply, give } = heldReply<void>()
  state.road = reply
  const files = open()
  const close = files.start()
  files.attachFilesForHost([file('sent.txt')])
  await settled()
  const [sent] = files.take()
  close()
  // Since take() came before close(), the file belongs to a message and its signal must not be
  // aborted.
  expect(state.isBrokenOff('sent.txt')).toBe(false)
  give()
  const next = open([sent!.id])
  next.start()
  expect(await next.arrive(sent!.id)).toBe('/inbox/sent.txt')
})

test('a file that can’t be sent says why and stays, also when its message comes back', async () => {
  const { open } = composer()
  const files = open()
  files.start()
  files.attachFilesForHost([file('huge'), file('a.txt')])
  const taken = files.take()
  expect(files.snapshot().files).toEqual([])
  // The file was taken before its upload had failed, so the error first shows to whoever waits for
  // its arrival.
  await expect(files.arrive('f1')).rejects.toThrow('文件过大（>2GB）')
  files.restore(taken)
  await settled()
  expect(files.snapshot().files).toMatchObject([{ error: '文件过大（>2GB）' }, { ref: '/inbox/a.txt' }])
  // Only a.txt can be taken; the file with the error remains in the draft, 2 - 1 = 1.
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
  // A minute has passed with the link back, so a file returned by a late attempt would show in the
  // draft or in the store.
  expect([files.snapshot().files, await load()]).toEqual([[], []])
})
