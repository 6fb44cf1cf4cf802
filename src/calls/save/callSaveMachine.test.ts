/*
 * Runs the save machine against a computer held in memory and checks what arrives there, in which
 * order, and what the entry says afterwards. One randomized test mixes line troubles with kills of
 * the app and restarts from the last persisted entry. The others start at a chosen phase, often in
 * the middle of an upload, and follow a single rule: resuming, starting anew, waiting, failing or
 * giving up. They share one recording of fixed bytes, so a file that has arrived can be compared
 * byte for byte.
 */
import { expect, test } from 'vitest'
import { wavHeader } from '#media/audio/wav.ts'
import { HostReplyError } from '#relay/errors.ts'
import { spoolSegmentBytes } from '../audio/spoolWriter.ts'
import { abandonCallSave } from './abandonCallSave.ts'
import type { CallSaveEffects, CallSaveEntry } from './CallSaveEntry.ts'
import { CallSaveSpoolLostError, CallSaveTerminalError } from './callSaveErrors.ts'
import { callSaveMachine } from './callSaveMachine.ts'
import { newCallSaveEntry, resumeCallSavePhase } from './callSaveState.ts'
import { writeOwedFailedNote } from './failCallSave.ts'
import { TestComputer, type Trouble } from './testComputer.ts'

/**
 * A failing round prints its seed, and setting SEED to it runs the same rounds again.
 */
const seed = Number(process.env.SEED ?? 7)
const callId = '5f0c7a52-0000-4000-8000-000000000001'
/**
 * Months count from 0, so 5 is June, and the stamp in the expected file names reads
 * 20260620083005.
 */
const startedAt = Date.UTC(2026, 5, 20, 8, 30, 5)

/**
 * Two full segments and a short one make three pieces, so the last piece has a length of its own.
 */
const pcmBytes = 2 * spoolSegmentBytes + 5000
/**
 * The shifted index keeps the pattern from repeating every 256 bytes: byte 0 is 0, byte 256 is 0
 * as well, but byte 512 is 1. A piece written at the wrong place is therefore likely to show in
 * the comparison.
 */
const pcm = new Uint8Array(pcmBytes).map((_, at) => (at * 31 + (at >> 9)) & 255)
const wholeFile = Buffer.concat([wavHeader(pcmBytes, 24_000), pcm])

const endedCall = (isOld = false): CallSaveEntry => ({
  ...newCallSaveEntry({
    callId,
    account: 'mia',
    host: 'desk',
    sessionId: 's1',
    peerName: '小明',
    startedAt,
    upsertSupported: !isOld,
  }),
  phase: 'finalize',
  transcript: '**你**:查一下周报',
  wallMs: 180_000,
})

interface TestPhone extends Partial<CallSaveEffects> {
  recorded?: number
}

/** The phone that holds the call's recording. */
function phoneWith(computer: TestComputer, { recorded = pcmBytes, ...others }: TestPhone = {}) {
  const notified: string[] = []
  const waited: number[] = []
  const effects: CallSaveEffects = {
    now: () => startedAt + 200_000,
    persist: () => {},
    command: computer.command,
    writeChunk: computer.writeChunk,
    // The end is clipped by subarray, so index 2 gives just the remaining 5000 bytes.
    readSegment: async (index) => pcm.subarray(index * spoolSegmentBytes, (index + 1) * spoolSegmentBytes),
    // A second takes 48,000 bytes, which is 24,000 samples of two bytes. With nothing recorded,
    // bytes, seconds and segments are all 0.
    finalizeSpool: async () => ({
      pcmBytes: recorded,
      seconds: recorded / 48_000,
      sampleRate: 24_000,
      segments: Math.ceil(recorded / spoolSegmentBytes),
    }),
    deleteSpool: async () => {},
    notify: (...texts) => notified.push(texts.join('|')),
    // Returns at once and only notes the wait, so tests can check the delays without spending
    // them.
    sleep: async (ms) => void waited.push(ms),
    log: () => {},
    ...others,
  }
  return { effects, notified, waited }
}

/** The same numbers for the same seed. */
function dice(from: number) {
  let state = from
  return () => {
    // Math.imul keeps the product within 32 bits and the shift makes the sum unsigned, so the
    // division gives a number from 0 up to but not including 1.
    state = (Math.imul(state, 1_664_525) + 1_013_904_223) >>> 0
    return state / 2 ** 32
  }
}

const troubles: readonly Trouble[] = ['not sent', 'lost', 'no answer', 'refused', 'crash', 'restart']

/** Saves a call over troubles and kills of the app; each start finds what the one before has kept. */
async function saveThroughTrouble(isOld: boolean, random: () => number) {
  const computer = new TestComputer(isOld)
  let steps = 0
  // After 60 steps neither troubles nor kills occur any more, so a save that can recover has the
  // chance to end.
  const isCalm = () => steps > 60
  computer.trouble = () =>
    !isCalm() && random() < 0.35 ? troubles[Math.floor(random() * troubles.length)] : undefined
  // Kept as text, as in a real store: a restart sees only what was persisted, and shares no object
  // with the run before.
  let kept = JSON.stringify(endedCall(isOld))
  let hasSpool = true

  const run = () =>
    new Promise<CallSaveEntry | undefined>((ended) => {
      const entry = JSON.parse(kept) as CallSaveEntry
      // The machine has no step for a paused entry, so without this a paused call would rest
      // through all the remaining starts.
      if (entry.phase === 'paused') resumeCallSavePhase(entry)
      let isKilled = false
      /** Nothing of a killed app goes on. */
      const living = async <T>(action: () => Promise<T>): Promise<T> => {
        // Once killed, it stays killed. Ending with undefined lets the next start begin, and
        // resolving again later has no effect.
        const isLast = () => {
          isKilled ||= !isCalm() && random() < 0.06
          if (isKilled) ended(undefined)
          return isKilled
        }
        steps++
        // A promise that never settles stops the machine where it stands. A rejection would
        // instead run its error handling, which a killed app can't do.
        if (isLast()) return new Promise(() => {})
        // The outcome is held back as a function until the second check for a kill. That way the
        // app can die after the computer has carried out an order but before the phone learns of
        // it.
        const outcome = await action().then(
          (value) => () => value,
          (error: unknown) => () => {
            throw error
          },
        )
        return isLast() ? new Promise(() => {}) : outcome()
      }
      const { effects } = phoneWith(computer, {
        persist: () => {
          // What a killed run still changes in its entry must not reach the next start.
          if (!isKilled) kept = JSON.stringify(entry)
        },
      })
      const mortal: CallSaveEffects = {
        ...effects,
        command: (...order) => living(() => effects.command(...order)),
        writeChunk: (...order) => living(() => effects.writeChunk(...order)),
        readSegment: (index) => living(() => effects.readSegment(index)),
        finalizeSpool: () => living(effects.finalizeSpool),
        deleteSpool: () =>
          living(async () => {
            hasSpool = false
          }),
        sleep: (ms) => living(() => effects.sleep(ms)),
      }
      void callSaveMachine(entry, mortal).then(ended)
    })

  for (let starts = 0; starts < 200; starts++) {
    const entry = await run()
    // A killed run gives undefined and a rested one is paused; both go round again from what was
    // kept.
    if (entry?.phase === 'done' || entry?.phase === 'failed') return { computer, entry, hasSpool }
  }
  throw new Error('It never ends')
}

test.each([
  ['a computer of now', false],
  ['an older computer', true],
])(
  'whatever happens on the way to %s, it gets the very recording, or the phone keeps it',
  async (_, isOld) => {
    const ends = { done: 0, failed: 0 }
    for (let round = 0; round < 60; round++) {
      const { computer, entry, hasSpool } = await saveThroughTrouble(isOld, dice(seed * 1000 + round))
      const at = `SEED=${seed}, round ${round}: ${entry.failure}`
      ends[entry.phase as 'done' | 'failed']++
      // A call may fail, but then the recording has to be still on the phone and the reason has to
      // be named.
      if (entry.phase === 'failed') {
        expect(hasSpool, at).toBe(true)
        expect(entry.failure, at).toBeTruthy()
        continue
      }
      // Repeated or restarted uploads must not leave a second file: the only .wav is the one that
      // the entry names.
      expect(
        [...computer.files.keys()].filter((path) => path.endsWith('.wav')),
        at,
      ).toEqual([entry.landedPath])
      expect(wholeFile.equals(computer.files.get(entry.landedPath!)!), at).toBe(true)
      // One record altogether, whose last line names the file, shows that no retry has written the
      // call twice.
      expect(
        computer.records.map(({ text }) => text.split('\n').at(-1)),
        at,
      ).toEqual([`MEDIA:${entry.landedPath}`])
    }
    // Without this bound the test would also pass if nearly all of the 60 rounds ended as
    // failures.
    expect(ends.done).toBeGreaterThan(40)
  },
)

const methodsOf = (computer: TestComputer) => computer.asked.map(([method]) => method)
const partOf = (transferId: string) => `/home/mia/录音/.通话-20260620083005.wav.${transferId}.part`

test('the words are there before the recording, which the record names in the end', async () => {
  const computer = new TestComputer()
  const { effects } = phoneWith(computer)
  const stopped = { reason: 'disk', atBytes: pcmBytes, atSeconds: 174.8 } as const
  const entry = await callSaveMachine({ ...endedCall(), interrupted: true, stopped }, effects)
  expect(entry.phase).toBe('done')
  expect(methodsOf(computer)).toEqual([
    'call.saveRecord',
    'call.recordDir',
    'fs.stat',
    'fs.writeChunk',
    'fs.writeChunk',
    'fs.writeChunk',
    'call.saveRecord',
    'call.lease',
  ])
  // Both writes carry the same call id and words. The first says that the recording is pending,
  // the last replaces that state with the path.
  const [first, last] = computer.asked.filter(([method]) => method === 'call.saveRecord')
  const record = {
    sessionId: 's1',
    callId,
    transcript: '**你**:查一下周报',
    peerName: '小明',
    seconds: pcmBytes / 48_000,
    truncatedAtSeconds: 174.8,
    truncatedReason: '录音已停止：磁盘写入失败 （通话继续）',
    interrupted: true,
  }
  expect(first![1]).toEqual({ ...record, recording: { state: 'pending' } })
  expect(last![1]).toEqual({ ...record, wavPath: '/home/mia/录音/通话-20260620083005.wav' })
})

test('an older computer gets its one record once the recording is there', async () => {
  const computer = new TestComputer(true)
  const entry = await callSaveMachine({ ...endedCall(true), world: 'workspace' }, phoneWith(computer).effects)
  expect(entry.phase).toBe('done')
  // No record comes before the upload here, and the one that follows carries neither a call id nor
  // a recording state.
  expect(methodsOf(computer).slice(-3)).toEqual(['fs.writeChunk', 'call.saveRecord', 'call.lease'])
  expect(computer.asked.at(-2)![1]).toEqual({
    sessionId: 's1',
    world: 'workspace',
    transcript: '**你**:查一下周报',
    peerName: '小明',
    seconds: pcmBytes / 48_000,
    wavPath: entry.landedPath,
  })
})

// The third column lists every order the computer may get. A blank transcript with no sound and no
// failure asks for nothing, not even the end of a lease; the last column is then undefined, as
// there is no record.
test.each<[string, Partial<CallSaveEntry>, string[], string?]>([
  ['nothing at all', { transcript: ' ' }, []],
  ['words alone', {}, ['call.saveRecord', 'call.lease'], 'none：没有录到声音'],
  [
    'a refused microphone',
    { recordingFailure: '没有麦克风权限', transcript: '' },
    ['call.saveRecord', 'call.lease'],
    'none：没有麦克风权限',
  ],
])('a call without a recording: %s', async (_, call, asked, status) => {
  const computer = new TestComputer()
  const { effects } = phoneWith(computer, { recorded: 0 })
  const entry = await callSaveMachine({ ...endedCall(), ...call }, effects)
  expect(entry.phase).toBe('done')
  expect(methodsOf(computer)).toEqual(asked)
  expect(computer.records[0]?.text.split('\n').at(-1)).toBe(status)
})

/**
 * The entry as it stands once the early record is written and the folder is known, so the machine
 * begins directly with the upload.
 */
const uploading = (more: Partial<CallSaveEntry> = {}): CallSaveEntry => ({
  ...endedCall(),
  phase: 'upload',
  pcmBytes,
  segments: 3,
  finalized: true,
  recordWritten: true,
  hostDir: '/home/mia/录音',
  ...more,
})

// The size is that of the partial file already on the computer. Header plus whole segments can be
// continued at that offset. Of 1000 bytes, 956 follow the header, which is no whole number of
// segments, so the upload begins at 0 under a new transfer id: r1 first, r2 after one restart.
test.each<[string, number, Partial<CallSaveEntry>, object]>([
  ['only the header', 44, {}, { transferId: callId, offset: 0 }],
  ['two pieces', 44 + 2 * spoolSegmentBytes, {}, { transferId: callId, offset: 44 + 2 * spoolSegmentBytes }],
  ['an odd size that stays', 1000, {}, { transferId: `${callId}r1`, offset: 0 }],
  [
    'the same after a new beginning',
    1000,
    { transferId: `${callId}r1`, restarts: 1 },
    { transferId: `${callId}r2` },
  ],
])('an upload goes on after %s', async (_, size, more, firstChunk) => {
  const computer = new TestComputer()
  computer.files.set(partOf(more.transferId ?? callId), wholeFile.subarray(0, size))
  const entry = await callSaveMachine(uploading(more), phoneWith(computer).effects)
  expect(computer.asked.find(([method]) => method === 'fs.writeChunk')![1]).toMatchObject(firstChunk)
  expect(wholeFile.equals(computer.files.get(entry.landedPath!)!)).toBe(true)
})

// In the first case both restarts are used up. In the second all bytes are there and the last
// piece was sent, but the partial file never turned into a recording; the computer's own reason
// goes into the failure.
test.each<[string, number, Partial<CallSaveEntry>, string]>([
  [
    'has begun anew twice',
    1000,
    { restarts: 2 },
    '录音已从头重传 2 遍仍没能存到电脑上：电脑上的临时录音文件一直停在 1000 字节',
  ],
  [
    'never becomes a file',
    wholeFile.length,
    { restarts: 1, finalChunkSent: true, finalChunkError: '磁盘已满。' },
    `录音已全部传到电脑上，但电脑一直没能把它存成录音文件（磁盘已满。）；临时文件：${partOf(callId)}`,
  ],
])('an upload that %s has failed', async (_, size, more, failure) => {
  const computer = new TestComputer()
  computer.files.set(partOf(callId), wholeFile.subarray(0, size))
  const { effects, notified } = phoneWith(computer)
  const entry = await callSaveMachine(uploading(more), effects)
  expect(entry).toMatchObject({ phase: 'failed', failure })
  expect(notified).toEqual([`通话录音保存失败|小明：${failure}|call-save-${callId}`])
  expect(computer.records[0]!.text).toContain(`failed：${failure}`)
})

test('a file that the computer finished without saying so isn’t sent again, whatever its name', async () => {
  const computer = new TestComputer()
  const named = (end: string) => `/home/mia/录音/通话-20260620083005${end}.wav`
  // The first three names are taken by files of 9 bytes. Only the one ending in -3 has the whole
  // recording, and it must be found without sending a single piece.
  for (const end of ['', '-1', '-2']) computer.files.set(named(end), wholeFile.subarray(0, 9))
  computer.files.set(named('-3'), wholeFile)
  const entry = await callSaveMachine(uploading({ finalChunkSent: true }), phoneWith(computer).effects)
  expect(entry).toMatchObject({ phase: 'done', landedPath: named('-3') })
  expect(computer.countOf('fs.writeChunk')).toBe(0)
})

test('a last piece that the computer is still writing isn’t sent again', async () => {
  const computer = new TestComputer()
  computer.files.set(partOf(callId), wholeFile.subarray(0, 44 + 2 * spoolSegmentBytes))
  const landed = '/home/mia/录音/通话-20260620083005.wav'
  const { effects } = phoneWith(computer, {
    // The computer finishes during the machine's wait: the partial file vanishes and the recording
    // appears. A machine that sent the last piece again without waiting would be caught by the
    // count of 0 below.
    async sleep() {
      computer.files.delete(partOf(callId))
      computer.files.set(landed, wholeFile)
    },
  })
  const entry = await callSaveMachine(uploading({ finalChunkSent: true }), effects)
  expect(entry).toMatchObject({ phase: 'done', landedPath: landed })
  expect(computer.countOf('fs.writeChunk')).toBe(0)
})

test('no piece leaves before the one in front of it has arrived', async () => {
  const computer = new TestComputer()
  // Only the second piece is refused. The first holds the header and one segment, so the confirmed
  // bytes stop at 44 plus one segment.
  computer.trouble = (_, { offset }) => (offset === 44 + spoolSegmentBytes ? 'refused' : undefined)
  const { effects, waited } = phoneWith(computer)
  const entry = await callSaveMachine(uploading(), effects)
  expect(entry).toMatchObject({ phase: 'paused', lastError: '磁盘忙', ackedBytes: 44 + spoolSegmentBytes })
  // Five tries have four waits between them, since the fifth failure pauses the call instead of
  // waiting.
  expect(waited).toEqual([2000, 5000, 15_000, 30_000])
  const offsets = computer.asked.flatMap(([, { offset }]) => (offset === undefined ? [] : [offset]))
  // The third offset, 44 plus two segments, must never show up, however often the second piece is
  // tried.
  expect(new Set(offsets)).toEqual(new Set([0, 44 + spoolSegmentBytes]))
})

const lost = () => Promise.reject(new CallSaveSpoolLostError('录音已丢失'))

test.each([false, true])('of a lost recording the words remain (older computer: %s)', async (isOld) => {
  const computer = new TestComputer(isOld)
  const { effects } = phoneWith(computer, { finalizeSpool: lost })
  const entry = await callSaveMachine({ ...endedCall(isOld), keptOn: 'phone' }, effects)
  expect(entry).toMatchObject({ phase: 'failed', spoolLost: true, failure: '录音已丢失' })
  expect(computer.records).toHaveLength(1)
  expect(computer.records[0]!.text).toContain('查一下周报')
  // Trying again by hand can't bring the sound back, and the words are already on the computer, so
  // only the cleaning up is left.
  resumeCallSavePhase(entry, { manual: true })
  expect(entry.phase).toBe('cleanup')
})

test('a recording that can’t be counted is looked at again, not thrown away', async () => {
  const uneven = () => Promise.reject(new CallSaveTerminalError('手机上的录音段不连续：0003.pcm'))
  const { effects } = phoneWith(new TestComputer(), { finalizeSpool: uneven })
  const entry = await callSaveMachine(endedCall(), effects)
  expect(entry).toMatchObject({ phase: 'failed', recordWritten: true })
  // Unlike a lost recording, this one still exists, so a manual retry counts its segments again.
  resumeCallSavePhase(entry, { manual: true })
  expect(entry.phase).toBe('finalize')
})

test('a failure that the computer couldn’t be told is told later', async () => {
  const computer = new TestComputer()
  const broken = () => Promise.reject(new CallSaveTerminalError('手机上的录音段是空的。'))
  computer.trouble = () => 'lost'
  const { effects } = phoneWith(computer, { readSegment: broken })
  const failing = {
    ...effects,
    // Answering the size check lets the upload get as far as reading the broken segment. All other
    // orders are still lost, so the note about the failure can't be delivered.
    command: async (method: string, params: Record<string, unknown>) => {
      if (method === 'fs.stat') return { size: 0 }
      return effects.command(method, params, 0)
    },
  }
  const entry = await callSaveMachine(uploading(), failing)
  expect(entry).toMatchObject({
    phase: 'failed',
    failure: '手机上的录音段是空的（电脑上那条记录还显示「正在上传」）',
    failedNoteOwed: '手机上的录音段是空的。',
  })
  // While the line is down the note stays owed. Once it is written, the added remark about the
  // record still showing an upload leaves the failure text, and nothing is owed any more.
  expect(await writeOwedFailedNote(entry, effects)).toBe(false)
  computer.trouble = () => undefined
  expect(await writeOwedFailedNote(entry, effects)).toBe(true)
  expect(entry).toMatchObject({ failure: '手机上的录音段是空的' })
  expect(entry.failedNoteOwed).toBeUndefined()
  expect(computer.records[0]!.text).toContain('failed：手机上的录音段是空的。')
})

test.each([
  [false, '会话不存在（通话文字还没保存到电脑上）'],
  [true, '会话不存在（通话文字还没保存到电脑上）'],
])('a conversation that is gone takes no record (older computer: %s)', async (isOld, failure) => {
  const computer = new TestComputer(isOld)
  // Without sound an older computer goes straight to its record too, so both kinds meet the
  // refusal at the same order.
  const { effects } = phoneWith(computer, {
    recorded: 0,
    command: async () => {
      throw new HostReplyError('会话不存在')
    },
  })
  const entry = await callSaveMachine(endedCall(isOld), effects)
  expect(entry).toMatchObject({ phase: 'failed', failure })
  // With the conversation gone there is no record to correct, so no note may be left waiting for a
  // later try.
  expect(entry.failedNoteOwed).toBeUndefined()
})

// The last column is the final line of the record on the computer; undefined means that no record
// was written in this run. A call marked before therefore reports its note as written without
// writing again.
test.each<[string, boolean, Partial<CallSaveEntry>, object, string | undefined]>([
  ['is marked on its record', false, {}, { note: 'written' }, 'failed：已放弃'],
  ['was marked before', false, { abandonNoteWritten: true }, { note: 'written' }, undefined],
  ['leaves its words on an older computer', true, { recordWritten: undefined }, { note: 'transcript' }, '：'],
  ['has arrived already', false, { attached: true }, { note: 'none' }, undefined],
])('a recording that is given up %s', async (_, isOld, more, outcome, status) => {
  const computer = new TestComputer(isOld)
  let isDeleted = false
  const { effects } = phoneWith(computer, {
    deleteSpool: async () => {
      isDeleted = true
    },
  })
  const entry = { ...uploading(more), upsertSupported: !isOld, phase: 'paused' as const }
  expect(await abandonCallSave(entry, effects)).toEqual(outcome)
  expect(computer.records[0]?.text.split('\n').at(-1)).toBe(status)
  expect([isDeleted, methodsOf(computer).at(-1)]).toEqual([true, 'call.lease'])
})

test('while the computer can’t be told, a recording that is given up stays', async () => {
  const computer = new TestComputer()
  computer.trouble = () => 'lost'
  // If the recording were deleted in spite of the lost order, this error would replace the
  // expected message and the test would fail.
  const deleteSpool = () => Promise.reject(new Error('deleted'))
  const abandoned = abandonCallSave(uploading(), phoneWith(computer, { deleteSpool }).effects)
  await expect(abandoned).rejects.toThrow('电脑上的通话记录没能改成「已放弃」：电脑端无响应（可能离线）')
})
