/*
 * Runs DriveUploads, and uploadDriveFile beneath it, against a sandbox relay that really stores
 * what it gets. The uploader helper signs in a fresh account, makes the relay take small pieces
 * and wraps the transport in a mock, so that a test can break, delay or count single posts. Time
 * stands still until a test advances the manual clock, which is why many waits advance it on each
 * round. A finished upload leaves the snapshot, so an empty list stands for success, and the
 * relay's own file list then shows what arrived.
 */
import { randomBytes } from 'node:crypto'
import { expect, test, vi } from 'vitest'
import type { UploadRequest, UploadTransport } from '#files/relay/imUploadTransport.ts'
import { TestWindow } from '#im/data/outbox/testWindow.ts'
import { memoryKeyValue } from '#platform/keyValue.ts'
import { ManualClock } from '#platform/manualClock.ts'
import { signedInTo } from '#relay/http/SignedIn.ts'
import { endGeneration } from '#relay/http/signIn.ts'
import { testPhone } from '#relay/testPhone.ts'
import { parseJson } from '#shared/json.ts'
import { fieldsOf } from '#shared/records.ts'
import { startSandbox } from '../../../sandbox/server.ts'
import { drivePaths } from '../files/drivePaths.ts'
import { readDriveReply } from '../files/records.ts'
import { KeptWriting } from '../shared/KeptWriting.ts'
import { DriveUploads } from './DriveUploads.ts'
import { hashFileSha256 } from './hashFileSha256.ts'
import { Senders } from './Senders.ts'
import { uploadDriveFile } from './uploadDriveFile.ts'

// Imports are evaluated before this line, so the stub serves code that reads window later, not
// while its module loads.
vi.stubGlobal('window', new EventTarget())

const relay = testPhone(startSandbox)
/**
 * A film of 4500 bytes thus makes five pieces, 0 to 4, of which the last has 500 bytes.
 */
const pieceBytes = 1000

/**
 * Random bytes give each file a digest of its own; with equal content the relay could answer that
 * it has the file already, and nothing would be sent.
 */
const fileOf = (name: string, size: number) => new File([new Uint8Array(randomBytes(size))], name)

/**
 * It leaves timeoutMs, signal and onUpload aside, so an aborted upload doesn't stop a request that
 * is already running here.
 */
const send: UploadTransport = async ({ auth, path, body, contentType = 'application/json' }) => {
  const headers = { authorization: `Bearer ${auth.token}`, 'content-type': contentType }
  const bytes = body instanceof Blob ? await body.arrayBuffer() : JSON.stringify(body)
  const reply = await fetch(auth.base + path, { method: 'POST', headers, body: bytes })
  return { status: reply.status, body: fieldsOf(parseJson(await reply.text())) }
}

/** Somebody whose relay takes small pieces, and what their phone posts. */
async function uploader() {
  const account = relay.newAccount()
  const order = (action: string, more: object) =>
    relay.sandbox.control({ action, account: account.username, ...more })
  order('driveTerms', { chunkBytes: pieceBytes })
  const ctl = await relay.signIn(account)
  const signIn = signedInTo(ctl)
  const clock = new ManualClock()
  const transport = vi.fn(send)
  // hashFileSha256 reports nothing for an empty file, because its loop never runs. The closing
  // call with 1 covers that case and gives the caller a last chance to stop.
  const hash = async (file: Blob, onProgress: (fraction: number) => boolean) => {
    const sha256 = await hashFileSha256(file, onProgress)
    return onProgress(1) ? sha256 : undefined
  }
  const said = vi.fn<(text: string) => void>()
  const storage = memoryKeyValue()
  const window = new TestWindow()
  // Two calls share the key and the storage but not the window, which is how a test plays a second
  // run of the app on the same phone.
  const keptIn = (windows: TestWindow) => new KeptWriting('k', { storage, windows, watch: () => () => {} })
  const copied = new Map<string, File>()
  const copies = {
    get: async (key: string) => copied.get(key),
    set: async (key: string, file: File) => void copied.set(key, file),
    delete: async (key: string) => void copied.delete(key),
  }
  const open = (window: TestWindow) =>
    new DriveUploads({ signIn, clock, transport, hash, kept: keptIn(window), copies, sayElsewhere: said })
  const uploads = open(window)
  const phases = () => uploads.snapshot().uploads.map(({ phase }) => phase)
  const until = (...expected: string[]) =>
    vi.waitFor(async () => {
      // Advancing by zero moves no time, so a retry that waits for a later moment isn't set off by
      // the waiting itself.
      await clock.advance(0)
      expect(phases()).toEqual(expected)
    })
  const files = async () => {
    const reply = await signIn.ask('GET', '/app/drive')
    return readDriveReply(reply?.ok ?? {}).files.map(({ name, size }) => `${name} ${size}`)
  }
  // The numbers come from the paths of raw pieces; a post without seq in its path gives NaN.
  const sent = () => transport.mock.calls.map(([{ path }]) => Number(/seq=(\d+)/.exec(path)?.[1]))
  return {
    account,
    clock,
    copied,
    ctl,
    files,
    keptIn,
    open,
    order,
    said,
    sent,
    signIn,
    storage,
    transport,
    until,
    uploads,
    window,
  }
}

test('a file that broke off goes on with the pieces that are missing, and is known afterwards', async () => {
  const { clock, files, sent, transport, until, uploads } = await uploader()
  const film = fileOf('film.mp4', 4500)
  // Only piece 3 is refused, so the others can be stored while it uses up its tries.
  transport.mockImplementation(async (request: UploadRequest) =>
    request.path.endsWith('seq=3') ? { status: 507, body: {} } : send(request),
  )
  uploads.add([film], {})
  await vi.waitFor(async () => {
    await clock.advance(800)
    expect(uploads.snapshot().uploads).toMatchObject([{ phase: 'failed', error: '块 3 HTTP 507' }])
  })
  // One post and two repeats, with pauses of 800 and 1600 ms between them; then the whole upload
  // fails.
  expect(sent().filter((seq) => seq === 3)).toHaveLength(3)
  expect(await files()).toEqual([])
  const stored = new Set(sent().filter((seq) => seq !== 3))

  transport.mockClear()
  transport.mockImplementation(send)
  uploads.retry(uploads.snapshot().uploads[0]!.key)
  await until()
  // The second attempt asks the relay what is missing and queues only that, so no stored piece may
  // be posted again.
  expect(sent().some((seq) => stored.has(seq))).toBe(false)

  transport.mockClear()
  const onEnded = vi.fn()
  uploads.onEnded(onEnded)
  uploads.add([film], {})
  await until()
  // The same film is recognised by what the relay holds: it ends as instant, without a single
  // post.
  expect(onEnded).toHaveBeenCalledExactlyOnceWith({ place: {}, isInstant: true })
  expect(transport).not.toHaveBeenCalled()
  expect(await files()).toEqual(['film.mp4 4500'])
})

test('twenty files arrive whole over three senders; a network that comes back needs no tap', async () => {
  const { clock, files, transport, uploads } = await uploader()
  let [running, most, isDown] = [0, 0, true]
  transport.mockImplementation(async (request) => {
    most = Math.max(most, ++running)
    try {
      if (isDown) throw new Error('网络错误')
      return await send(request)
    } finally {
      running--
    }
  })
  const picked = Array.from({ length: 25 }, (_, index) => fileOf(`${index}.jpg`, 100 * index))
  // The result is the number of files that were not taken: 25 picked, 20 accepted, 5 left over.
  expect(uploads.add(picked, {})).toBe(5)
  await vi.waitFor(async () => {
    await clock.advance(800)
    // Nineteen, not twenty: 0.jpg is empty, so it has no pieces, needs no post and arrives even
    // while the transport is down.
    expect(uploads.snapshot().uploads.filter(({ phase }) => phase === 'failed')).toHaveLength(19)
  })
  isDown = false
  await vi.waitFor(async () => {
    // Nobody calls retry here; moving the clock is enough for the failed files to start again.
    await clock.advance(1000)
    expect(uploads.snapshot().uploads).toEqual([])
  })
  expect(await files()).toHaveLength(20)
  expect(await files()).toContain('19.jpg 1900')
  // One file may use three senders by itself, so this shows that the limit holds across all files
  // together.
  expect(most).toBe(3)
})

test('a relay that is started anew needs no tap; a file that it refuses is named wherever the user is', async () => {
  const { clock, files, order, said, transport, until, uploads } = await uploader()
  // Unlike the full drive below, a 502 counts as passing: the upload shows as failed, but it isn't
  // announced and starts again by itself.
  transport.mockImplementation(async () => ({ status: 502, body: {} }))
  uploads.add([fileOf('a.txt', 10)], {})
  await vi.waitFor(async () => {
    await clock.advance(800)
    expect(uploads.snapshot().uploads).toMatchObject([{ phase: 'failed', error: '块 0 HTTP 502' }])
  })
  transport.mockImplementation(send)
  await clock.advance(2000)
  await until()
  expect(await files()).toEqual(['a.txt 10'])
  expect(said).not.toHaveBeenCalled()

  order('driveTerms', { limit: 1 })
  uploads.add([fileOf('b.txt', 10)], {})
  await until('failed')
  expect(said).toHaveBeenCalledExactlyOnceWith('b.txt: 云盘空间不足')
  // While somebody subscribes, the failure can be seen in the list, so the second refusal must not
  // be said elsewhere as well.
  const leave = uploads.subscribe(() => {})
  uploads.retry(uploads.snapshot().uploads[0]!.key)
  await until('failed')
  expect(said).toHaveBeenCalledOnce()
  leave()
})

test('a line that is too slow for three pieces at a time brings one after the other, until it is better', async () => {
  const { clock, files, transport, uploads } = await uploader()
  let running = 0
  transport.mockImplementation(async (request) => {
    // This is decided when a request begins. Of three that start together, the first takes 60
    // seconds and succeeds; the other two last the full 120 seconds and throw, which makes Senders
    // reduce.
    const isTooMuch = ++running > 1
    await new Promise<void>((resolve) => clock.after(isTooMuch ? request.timeoutMs : 60_000, resolve))
    running--
    if (isTooMuch) throw new Error('超时')
    return send(request)
  })
  uploads.add([fileOf('film.mp4', 6 * pieceBytes)], {})
  await vi.waitFor(async () => {
    await clock.advance(20_000)
    expect(await files()).toEqual(['film.mp4 6000'])
  })
  // Six pieces need six posts, so at most three may be wasted before the sending narrows to one at
  // a time.
  expect(transport.mock.calls.length).toBeLessThan(10)

  let most = 0
  transport.mockImplementation(async (request) => {
    most = Math.max(most, ++running)
    const reply = await send(request)
    running--
    return reply
  })
  // Thirty pieces give enough successes in a row for the number of senders to climb back to three.
  uploads.add([fileOf('next.mp4', 30 * pieceBytes)], {})
  await vi.waitFor(async () => expect(await files()).toContain('next.mp4 30000'))
  expect(most).toBe(3)
})

test('an answer that got lost doesn’t bring the file twice, however bad the line is', async () => {
  const { clock, files, signIn, until, uploads } = await uploader()
  const { ask } = signIn
  const asked = vi.spyOn(signIn, 'ask')
  const lost = { error: '网络错误' }
  const isSent = () => asked.mock.calls.some(([, path]) => path.endsWith('/complete'))
  // Nobody knows what is there: not at the beginning, and not when the answer got lost.
  asked.mockImplementation(async (method, path, question) => {
    // Only the listing is lost. Without it the phone can't tell whether the file is there already,
    // so it must not get as far as completing.
    if (path.startsWith('/app/drive?')) return lost
    return ask(method, path, question)
  })
  uploads.add([fileOf('a.txt', 10)], {})
  await until('failed')
  expect(isSent()).toBe(false)

  asked.mockImplementation(async (method, path, question) => {
    if (isSent() && path.startsWith('/app/drive?')) return lost
    // The real question is asked first and its answer dropped afterwards, so the relay has the
    // file while the phone believes that completing failed.
    const answer = await ask(method, path, question)
    return path.endsWith('/complete') ? lost : answer
  })
  await clock.advance(3000)
  await vi.waitFor(() => expect(isSent()).toBe(true))
  await until('failed')
  // Now the listing is readable again, and the next attempt has to find the file there instead of
  // sending it a second time.
  asked.mockImplementation(ask)
  await clock.advance(5000)
  await until()
  expect(await files()).toEqual(['a.txt 10'])
})

test('an upload that the relay knows no more, since a browser has ended it twice, is done', async () => {
  const { files, signIn, until, uploads } = await uploader()
  const { ask } = signIn
  vi.spyOn(signIn, 'ask').mockImplementation(async (method, path, question) => {
    // The relay really completes the upload before the answer is swapped for a 404, so the file
    // exists although the reply says that the upload is gone.
    const answer = await ask(method, path, question)
    return path.endsWith('/complete') ? { error: '上传已失效', status: 404 } : answer
  })
  // The name holds a right-to-left override, which the relay's list no longer shows; a comparison
  // with the name as picked would miss the file.
  uploads.add([fileOf('a\u202e.txt', 10)], {})
  await until()
  expect(await files()).toEqual(['a.txt 10'])
})

test('an upload that the relay has forgotten while the phone slept begins anew by itself', async () => {
  const { clock, files, order, transport, uploads } = await uploader()
  // Only the first post does this: it wipes the relay's uploads just before its piece arrives, so
  // the upload number is unknown from then on and a new one must be opened.
  transport.mockImplementationOnce(async (request) => {
    order('forgetDriveUploads', {})
    return send(request)
  })
  uploads.add([fileOf('film.mp4', 4500)], {})
  await vi.waitFor(async () => {
    await clock.advance(800)
    expect(uploads.snapshot().uploads).toEqual([])
  })
  expect(await files()).toEqual(['film.mp4 4500'])
})

test('a file that was on its way when the app ended arrives by itself after the next start', async () => {
  const { copied, files, open, storage, transport, until, uploads, window } = await uploader()
  // The posts never settle, which leaves the upload halfway, as when the app is closed in the
  // middle.
  transport.mockImplementation(() => new Promise(() => {}))
  uploads.add([fileOf('film.mp4', 4500)], {})
  await until('upload')
  transport.mockImplementation(send)
  // The second run opens while the first window is still there, and closing that window afterwards
  // is what lets it take over.
  const next = open(new TestWindow())
  window.close()
  await vi.waitFor(async () => expect(await files()).toEqual(['film.mp4 4500']))
  // The list, the stored record and the file's copy must all be gone; a leftover would come back
  // at the next start.
  await vi.waitFor(() => expect([next.snapshot().uploads, storage.keys(), [...copied]]).toEqual([[], [], []]))
})

test('whoever brings a file for somebody hears how it ended, after an outage too, and how it was refused', async () => {
  const { clock, files, order, said, transport, uploads } = await uploader()
  transport.mockRejectedValueOnce(new TypeError('Failed to fetch'))
  const film = fileOf('film.mp4', 500)
  // The same film for the same place is brought twice, and both callers get the answer of what
  // ends up as one file.
  const ended = Promise.all([uploads.bring(film, {}), uploads.bring(film, {})])
  // A real timer drives the manual clock, because the await below would otherwise wait for ever on
  // a pause that nobody advances.
  const passing = setInterval(() => void clock.advance(1000))
  expect(await ended).toMatchObject([{ ok: {} }, { ok: {} }])
  clearInterval(passing)
  expect(await files()).toEqual(['film.mp4 500'])
  // The film already takes 500 bytes, so another 500 would make 1000 and go over the limit of 600.
  order('driveTerms', { limit: 600 })
  expect(await uploads.bring(fileOf('song.mp3', 500), {})).toMatchObject({ error: expect.any(String) })
  // Whoever calls bring gets the refusal as the answer, so it neither stays in the list nor is
  // said a second time.
  expect([uploads.snapshot().uploads, said.mock.calls]).toEqual([[], []])
})

test('a file that is brought to two groups at once reaches both', async () => {
  const { order, signIn, uploads } = await uploader()
  const groups = [1, 2].map(() => (order('busyDrive', {}) as { conv: string }).conv)
  const photo = fileOf('清晨.jpg', 500)
  // Here the same file has two places, so these are two uploads and must not be joined as in the
  // test before.
  expect(await Promise.all(groups.map((conv) => uploads.bring(photo, { conv })))).toMatchObject([
    { ok: {} },
    { ok: {} },
  ])
  for (const conv of groups) {
    const reply = await signIn.ask('GET', drivePaths(conv).root)
    expect(readDriveReply(reply?.ok ?? {}).files.map(({ name }) => name)).toContain('清晨.jpg')
  }
})

test('one of which the phone has no copy is told of once, unless it had arrived', async () => {
  const phone = await uploader()
  const { clock, copied, files, keptIn, open, said, signIn, storage, transport, until, uploads } = phone
  uploads.add([fileOf('a.txt', 10)], {})
  await until()
  expect(await files()).toEqual(['a.txt 10'])
  // This record names a file that is on the drive already but has no copy here; the next start has
  // to drop it silently.
  keptIn(phone.window).keep('1', { ops: [{ name: 'a.txt', size: 10 }] })
  transport.mockImplementation(() => new Promise(() => {}))
  uploads.add([fileOf('film.mp4', 4500)], {})
  await until('upload')
  copied.clear()
  const window = new TestWindow()
  let next = open(window)
  // As long as the first window is open, the upload belongs to it and the second must not report
  // it.
  expect(next.snapshot().uploads).toEqual([])
  // The first question after the takeover fails, so the film may be called gone only after a later
  // answer has shown that it never arrived.
  vi.spyOn(signIn, 'ask').mockResolvedValueOnce({ error: '网络错误' })
  const isTold = () =>
    vi.waitFor(() =>
      expect(next.snapshot().uploads).toMatchObject([{ name: 'film.mp4', phase: 'failed', isGone: true }]),
    )
  phone.window.close()
  await isTold()
  next = open(new TestWindow())
  window.close()
  await isTold()
  // Two later runs both show the entry, yet the message is said once in all, so that it was told
  // must outlast a run.
  expect(said).toHaveBeenCalledExactlyOnceWith('film.mp4: 应用关闭时这个文件还没有传完，请重新选择它')
  transport.mockImplementation(send)
  // Picking a file of the same name and size takes the place of the lost entry instead of standing
  // beside it.
  next.add([fileOf('film.mp4', 4500)], {})
  expect(next.snapshot().uploads).toMatchObject([{ name: 'film.mp4', phase: 'hash' }])
  await clock.advance(2000)
  await vi.waitFor(() => expect(storage.keys()).toEqual([]))
  expect(next.snapshot().uploads).toEqual([])
})

test('nothing goes to the drive of whoever signs in next', async () => {
  const { ctl, transport, uploads } = await uploader()
  const other = relay.newAccount()
  // The token is read before the account changes, for the comparison at the end.
  const { token } = ctl.httpAuth()!
  let release = () => {}
  const released = new Promise<void>((resolve) => {
    release = resolve
  })
  transport.mockImplementation(async (request) => {
    await released
    return send(request)
  })
  uploads.add([fileOf('mine.mp4', 5 * pieceBytes)], {})
  // Three of the five pieces are in flight and two still wait in the queue when the sign-in ends.
  await vi.waitFor(() => expect(transport).toHaveBeenCalledTimes(3))
  endGeneration()
  await relay.enter(ctl, other)
  // The held posts go on only once the other account is in. Their late answers count for nothing,
  // and the two waiting pieces must not leave with the new token.
  release()
  await vi.waitFor(() => expect(uploads.snapshot().uploads).toEqual([]))
  expect(new Set(transport.mock.calls.map(([{ auth }]) => auth.token))).toEqual(new Set([token]))
  expect((await signedInTo(ctl).ask('GET', '/app/drive'))?.ok?.files).toEqual([])
})

test('whoever isn’t signed in any more reads just that', async () => {
  // Every question gets this answer. As a status it has no list of missing pieces, so the single
  // piece counts as missing and is tried.
  const ask = async () => ({ ok: { uploadId: 7, bin: true } })
  const signIn = { ask, ctl: { httpAuth: () => null } as never, isCurrent: () => true }
  const clock = new ManualClock()
  const parts = { signIn, senders: new Senders(3), transport: send, clock }
  const uploading = uploadDriveFile({ file: fileOf('a', 1), sha256: '', onProgress() {} }, parts)
  // The missing sign-in is tried three times like other errors; the pauses of 800 and 1600 ms fit
  // into these 3000.
  await clock.advance(3000)
  expect(await uploading).toMatchObject({ error: '请先登录' })
})

test('an old relay says where it stands; without a clear place the file isn’t torn', async () => {
  const { account, order, signIn, transport } = await uploader()
  order('driveTerms', { binary: false })
  // This is one full base64 piece of 3145728 bytes and a second one of 5, so the upload can break
  // off between them.
  const file = fileOf('old.bin', (3 << 20) + 5)
  const sha256 = (await hashFileSha256(file))!
  const parts = { signIn, senders: new Senders(3), transport, clock: new ManualClock() }
  const fractions: number[] = []
  const upload = () =>
    uploadDriveFile({ file, sha256, onProgress: (fraction) => fractions.push(fraction) }, parts)

  transport.mockImplementationOnce(send)
  // The second piece meets a gap without nextSeq or received. Guessing a place could tear the
  // file, so the upload gives up with the relay's error.
  transport.mockImplementationOnce(async () => ({ status: 409, body: { code: 'gap', error: 'a gap' } }))
  expect(await upload()).toMatchObject({ error: 'a gap' })
  expect(await upload()).toEqual({ ok: {} })
  expect(fractions.at(-1)).toBe(1)
  // Two posts belong to the upload that broke off and two to the one that went through.
  expect(transport).toHaveBeenCalledTimes(4)

  // This place is valid but never moves on, so the cursor has to end the loop; otherwise the same
  // piece would be sent for ever.
  transport.mockImplementation(async () => ({
    status: 409,
    body: { code: 'gap', nextSeq: 0, received: 0, error: 'round and round' },
  }))
  relay.sandbox.control({ action: 'forgetDriveUploads', account: account.username })
  const another = { file: fileOf('b', 9), sha256: 'a'.repeat(64), onProgress() {} }
  expect(await uploadDriveFile(another, parts)).toMatchObject({ error: 'round and round' })
})
