/*
 * Runs whole uploads against a relay played in memory and a clock moved by hand, then compares the
 * result, the order of the requests and the bytes that arrived. A test names the steps that it
 * wants to spoil and lists their replies; whatever it doesn't list gets a sound answer. What one
 * upload leaves for the next goes through the sessions that a test passes in.
 */
import { expect, test } from 'vitest'
import { memoryKeyValue } from '#platform/keyValue.ts'
import { ManualClock } from '#platform/manualClock.ts'
import type { UploadReply, UploadRequest } from './imUploadTransport.ts'
import { UploadSessions } from './UploadSessions.ts'
import { type ImUploadOptions, imUploadSupport, uploadImFile } from './uploadImFile.ts'

const MiB = 1024 * 1024
const auth = { base: 'https://relay.example.org', token: 'token' }
/**
 * Travels as parts of 4, 4 and 1 MiB, so the last one is short.
 */
const file = new File([new Uint8Array(9 * MiB).map((_, at) => at >> 12)], 'a.bin', { type: 'a/b' })

/**
 * A reply is handed back as it is; an Error is thrown, as by a request that got no reply.
 */
type Step = (request: UploadRequest) => UploadReply | Error

/** Answers as a sound relay does, apart from the steps that a test plays itself: "chunk 1" or "complete". */
function relay(steps: Record<string, Step[]> = {}) {
  const asked: string[] = []
  // A Map keeps the order in which keys were first set: a part sent again replaces its bytes but
  // not its place.
  const received = new Map<number, string>()
  let sessions = 0
  return {
    asked,
    bytes: () => Buffer.concat([...received.values()].map((text) => Buffer.from(text, 'base64'))),
    async transport(request: UploadRequest): Promise<UploadReply> {
      const { body } = request
      // Parts come as a Blob with JSON in it, the short steps as plain objects.
      const { seq, bytes } = (body instanceof Blob ? JSON.parse(await body.text()) : body) as {
        seq?: number
        bytes?: string
      }
      // The end of the path and the seq, if there is one: "chunk" and 1 give "chunk 1". The filter
      // looks for undefined alone, so that seq 0 stays in the name.
      const step = [request.path.split('/').at(-1), seq].filter((part) => part !== undefined).join(' ')
      // Counted before this request is noted, so the first one takes entry 0 of its list. Past the
      // end of the list the sound answer follows.
      const times = asked.filter((one) => one === step).length
      asked.push(step)
      // Tells that half has left, also for a request that fails afterwards.
      request.onUpload?.(1, 2)
      const played = steps[step]?.[times]?.(request)
      if (played instanceof Error) throw played
      // A played reply returns before the bytes are stored, so a spoiled part leaves nothing
      // behind.
      if (played) return played
      if (step === 'init') return { status: 200, body: { uploadId: `upload-${++sessions}` } }
      if (step === 'complete') return { status: 200, body: { id: 'file-1', sha256: 'abc' } }
      // Only parts get this far, and they carry both fields.
      received.set(seq!, bytes!)
      return { status: 200, body: {} }
    },
  }
}

const answers =
  (status: number, body = {}): Step =>
  () => ({ status, body })
const fails =
  (message: string): Step =>
  () =>
    new Error(message)

async function upload(steps: Record<string, Step[]> = {}, options: Partial<ImUploadOptions> = {}) {
  // The memo belongs to the module: a 404 to "init" from one test would otherwise make the next
  // upload end before its first request.
  imUploadSupport.clear()
  const clock = new ManualClock()
  const { transport, asked, bytes } = relay(steps)
  const running = uploadImFile({ auth, file, name: 'a.bin', transport, clock, ...options })
  let result: Awaited<typeof running> | undefined
  // Not awaited here: the upload sleeps on a clock that only the loop below moves, so waiting for
  // it first would never end.
  void running.then((value) => {
    result = value
  })
  // The loop moves the clock by 100 ms at a time. The pauses are multiples of that, so `took`
  // comes out as their exact sum.
  const began = clock.now()
  // Time passes in pauses only, however long the machine takes to read a part.
  while (!result) await clock.advance(clock.pending && 100)
  return { result, asked, bytes: bytes(), took: clock.now() - began }
}

test('a file travels in order and arrives whole, and its progress grows to the end', async () => {
  const progress: number[] = []
  const { result, asked, bytes } = await upload({}, { onProgress: (loaded) => progress.push(loaded / MiB) })
  expect(result).toEqual({ ok: true, id: 'file-1', name: 'a.bin', size: 9 * MiB, sha256: 'abc' })
  expect(asked).toEqual(['init', 'chunk 0', 'chunk 1', 'chunk 2', 'complete'])
  expect(bytes.equals(Buffer.from(await file.arrayBuffer()))).toBe(true)
  // In MiB, half of each part and then its end: 2 and 4, 6 and 8, 8.5 and 9. The second 9 comes
  // from "complete".
  expect(progress).toEqual([2, 4, 6, 8, 8.5, 9, 9])
})

test.each<[string, Record<string, Step[]>, unknown, string[]]>([
  ['an old relay', { init: [answers(404)] }, { ok: false, unsupported: true }, ['init']],
  ['a refusal', { init: [answers(413, { error: '太大' })] }, { ok: false, error: '太大' }, ['init']],
  [
    'parts that the relay has already',
    { 'chunk 0': [answers(200, { nextSeq: 2.5 })] },
    expect.objectContaining({ ok: true }),
    ['init', 'chunk 0', 'chunk 2', 'complete'],
  ],
  [
    'a part that is missing',
    { 'chunk 2': [answers(409, { nextSeq: 1 })] },
    expect.objectContaining({ ok: true }),
    ['init', 'chunk 0', 'chunk 1', 'chunk 2', 'chunk 1', 'chunk 2', 'complete'],
  ],
  [
    'an upload that the relay forgot twice',
    { 'chunk 0': [answers(404)], complete: [answers(404)] },
    { ok: false, error: '上传中断,请重试', unanswered: true },
    ['init', 'chunk 0', 'init', 'chunk 0', 'chunk 1', 'chunk 2', 'complete'],
  ],
  [
    'a relay that always wants the same part',
    { 'chunk 0': Array(9).fill(answers(409, { nextSeq: 0, error: 'again' })) },
    { ok: false, error: 'again' },
    ['init', 'chunk 0', 'chunk 0', 'chunk 0', 'chunk 0'],
  ],
])('%s', async (_, steps, expected, requests) => {
  const { result, asked } = await upload(steps)
  expect(result).toEqual(expected)
  expect(asked).toEqual(requests)
})

test('a relay that sends the phone back and forth is given up', async () => {
  // Each 409 leads back to part 0, which succeeds and leads to part 1 again. The bound shows that
  // this circle ends although parts keep arriving.
  const { result, asked } = await upload({ 'chunk 1': Array(99).fill(answers(409, { nextSeq: 0 })) })
  expect(result).toEqual({ ok: false, error: '上传失败' })
  expect(asked.length).toBeLessThan(12)
})

test('a broken network is tried again with growing pauses, and then for as long as somebody wants it', async () => {
  const small = new Blob(['a'])
  // One run gives up after four failures, so these eight fill two runs. The count starts anew with
  // each call of `upload`, which makes its own relay.
  const broken = { 'chunk 0': Array(8).fill(fails('网络错误')) }
  const { result, took } = await upload(broken, { file: small })
  expect(result).toEqual({ ok: false, error: '上传失败: 网络错误', unanswered: true })
  // The nth failure is followed by n × 700 ms; the fourth ends the run without a pause.
  expect(took).toBe(700 + 1400 + 2100)
  // The two `true` answers follow the two failed runs, and the third run gets through. A 413 is a
  // refusal, after which nobody is asked, so `false` is left over at the end.
  const asked = [true, true, false]
  const mayGoOn = async () => asked.shift()!
  expect((await upload(broken, { file: small, mayGoOn })).result.ok).toBe(true)
  expect((await upload({ init: [answers(413)] }, { file: small, mayGoOn })).result.ok).toBe(false)
  expect(asked).toEqual([false])
})

test('an old relay is asked again only after an hour', async () => {
  // Clock and memo have to last through several uploads here, so the helper `upload`, which renews
  // both, is not used.
  const clock = new ManualClock()
  const { transport, asked } = relay({ init: [answers(404), answers(404)] })
  imUploadSupport.clear()
  const again = () => uploadImFile({ auth, file, name: 'a', transport, clock })
  await again()
  expect(await again()).toEqual({ ok: false, unsupported: true })
  expect(asked).toEqual(['init'])
  // The memo holds while less than 3,600,000 ms have passed, so exactly an hour is enough to ask
  // again.
  await clock.advance(3_600_000)
  await again()
  expect(asked).toEqual(['init', 'init'])
})

test('stopping is no failure, and nothing more is sent', async () => {
  const stop = new AbortController()
  // This Error carries no `aborted` mark of its own, so the result depends on the signal that
  // fired during the request.
  const cut: Step = () => {
    stop.abort()
    return new Error('aborted')
  }
  const { result, asked } = await upload({ 'chunk 1': [cut] }, { signal: stop.signal })
  expect(result).toEqual({ ok: false, aborted: true })
  expect(asked.at(-1)).toBe('chunk 1')
})

test('an upload with a name goes on where it broke off, also after a restart', async () => {
  const store = memoryKeyValue()
  // New sessions over the same store play the restart: only what was written to the store carries
  // over.
  const named = () => ({ resumeKey: 'message-1', sessions: new UploadSessions(store) })
  // Part 0 arrived before the failures, so the stored session points to part 1.
  await upload({ 'chunk 1': Array(9).fill(fails('网络错误')) }, named())
  const second = await upload({}, named())
  expect(second.result).toMatchObject({ ok: true, id: 'file-1' })
  expect(second.asked).toEqual(['chunk 1', 'chunk 2', 'complete'])
  // A finished upload drops its session.
  expect(store.keys()).toEqual([])

  await upload({ 'chunk 2': Array(9).fill(fails('网络错误')) }, named())
  // The session leads straight to part 2, and the 404 there costs everything sent so far: a new
  // upload begins at part 0.
  const forgotten = await upload({ 'chunk 2': [answers(404)] }, named())
  expect(forgotten.result.ok).toBe(true)
  expect(forgotten.asked.slice(0, 3)).toEqual(['chunk 2', 'init', 'chunk 0'])
})

test('an upload that the relay refuses begins anew the next time', async () => {
  const named = { resumeKey: 'message-1', sessions: new UploadSessions(memoryKeyValue()) }
  // Another try wouldn't mend a 410, so the session is dropped and the next upload starts with
  // "init".
  const refused = await upload({ 'chunk 1': [answers(410, { error: '已失效' })] }, named)
  expect(refused.result).toEqual({ ok: false, error: '已失效' })
  expect((await upload({}, named)).asked[0]).toBe('init')
})

test('a proxy that finds the line slow holds nothing up', async () => {
  // Unlike 410, these statuses only cause a pause and the same request again: part 1 goes out
  // three times, "complete" twice.
  const { result, asked } = await upload({
    'chunk 1': [answers(408), answers(425)],
    complete: [answers(408)],
  })
  expect(result.ok).toBe(true)
  expect(asked).toEqual([
    'init',
    'chunk 0',
    'chunk 1',
    'chunk 1',
    'chunk 1',
    'chunk 2',
    'complete',
    'complete',
  ])
})

test('a token that was too old costs only the part that it stopped', async () => {
  const named = { resumeKey: 'message-1', sessions: new UploadSessions(memoryKeyValue()) }
  // A 401 ends this upload but keeps its session, which points to part 2, as a new token may do.
  expect((await upload({ 'chunk 2': [answers(401)] }, named)).result.ok).toBe(false)
  expect((await upload({}, named)).asked).toEqual(['chunk 2', 'complete'])
})

test('an empty file asks for nothing, and a sign-out ends the upload', async () => {
  expect((await upload({}, { file: new Blob([]) })).asked).toEqual([])
  // The sign-in is read once at the start and once before each request. The start, "init" and part
  // 0 use up the three, and part 1 finds nobody signed in.
  let signedIn = 3
  const { result, asked } = await upload({}, { auth: () => (signedIn-- > 0 ? auth : null) })
  expect(result).toEqual({ ok: false, error: '请先登录' })
  expect(asked).toEqual(['init', 'chunk 0'])
})
