/*
 * Tests the queue of calls to be saved together with a real controller and a sandbox that plays
 * the relay and the computers. A phone is what outlasts a start of the app: its store, its locks
 * and, for a native app, its recordings. Opening the app twice on one phone gives two windows, and
 * killing one and opening another gives a restart. The results are read from the sandbox as
 * records, hashes of recordings and open leases, and from the queue as snapshots, outcomes and
 * notes.
 */
import { createHash } from 'node:crypto'
import { beforeEach, expect, test, vi } from 'vitest'
import { wavHeader } from '#media/audio/wav.ts'
import { type Clock, systemClock } from '#platform/clock.ts'
import { memoryKeyValue } from '#platform/keyValue.ts'
import { settled } from '#platform/manualClock.ts'
import { TestLocks } from '#platform/testLocks.ts'
import { UnconfirmedError } from '#relay/errors.ts'
import { signedInTo } from '#relay/http/SignedIn.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { testPhone } from '#relay/testPhone.ts'
import type { CloudIdentity } from '#shared/hosts/cloudIdentity.ts'
import { startSandbox } from '../../../sandbox/server.ts'
import { spoolSegmentBytes } from '../audio/spoolWriter.ts'
import { CallSaveQueue, type CallSaveSurroundings } from './CallSaveQueue.ts'
import { callSaveAccount } from './callSaveAccount.ts'
import { PageSpools } from './spools/PageSpools.ts'

const phones = testPhone(startSandbox)
const older = { device: 'pc-older', name: 'Office', version: '2.4.0', platform: 'win32' }
const sessionId = 'notes-search'
/**
 * One full segment and a rest, so an upload needs more than one piece. The value steps every 128
 * bytes and repeats after 16,384.
 */
const pcm = new Uint8Array(spoolSegmentBytes + 9000).map((_, at) => (at >> 7) & 127)

let account: Record<string, string>
const order = (action: string, more: object = {}) =>
  phones.sandbox.control({ action, account: account.username, ...more })

// A new account for each test keeps the records, leases and orders of one test out of the next.
beforeEach(() => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  account = phones.newAccount()
  order('computer', older)
})

interface CallRecord {
  id: string
  text: string
  recording?: { sha256: string }
}
const recordsOn = (device = 'pc-studio') =>
  order('callRecords', { device, session: sessionId }) as CallRecord[]
const wavOf = (sound: Uint8Array) => Buffer.concat([wavHeader(sound.length, 24_000), sound])
/**
 * Covers the header as well as the sound, so a matching hash on a record proves that the whole
 * file arrived unchanged.
 */
const digest = createHash('sha256').update(wavOf(pcm)).digest('hex')

/** Waits are short here. */
const hasty: Clock = { ...systemClock, after: (ms, action) => systemClock.after(ms / 100, action) }

/** What stays of a phone when its app, or a window of it, starts anew. */
const newPhone = () => ({ store: memoryKeyValue(), locks: new TestLocks(), files: new PageSpools() })
type Phone = ReturnType<typeof newPhone>

/** One start of the app. In a browser the recordings live and go with the page. */
async function openApp(
  phone: Phone,
  { isNative = false, user = account, more = {} as Partial<CallSaveSurroundings> } = {},
) {
  const ctl = await phones.signIn(user)
  // Calls refer to their computer by its id, so a test begins only once the list of computers has
  // arrived.
  await vi.waitFor(() => expect(ctl.hosts).not.toEqual([]))
  const spools = isNative ? phone.files : new PageSpools()
  // Each window opens its own view of the shared locks. Closing it is what lets another window
  // take over its calls.
  const locks = phone.locks.open()
  const notified: string[] = []
  let isOpen = true
  const store = {
    ...phone.store,
    // After a kill a write is dropped but still reported as done. The dead window can't change the
    // store, and doesn't react to a failed write either.
    set: (key: string, value: string) => !isOpen || phone.store.set(key, value),
  }
  const queue = new CallSaveQueue({
    store,
    clock: hasty,
    locks,
    spools,
    keepsFiles: isNative,
    notify: (...texts) => notified.push(texts.join('|')),
    ...more,
  })
  const name = callSaveAccount(ctl, phone.store)
  return {
    ctl,
    queue,
    name,
    spools,
    notified,
    /** Somebody calls, says something and is recorded. */
    async call(
      callId: string,
      {
        device = 'pc-studio',
        startedAt = Date.now(),
        sound = pcm,
        cloud = undefined as CloudIdentity | undefined,
      } = {},
    ) {
      // The queue is told of the call before any sound is added, as it has to know the recording
      // while the call is still running.
      const spool = spools.create(callId)
      queue.begin(ctl, { callId, host: device, sessionId, peerName: '小明', startedAt, spool, cloud })
      await spool.append(sound)
      queue.noteTranscript(name, callId, `**你**:这是 ${callId}`)
      return {
        // Can be called more than once; a test uses this to check that a repeated hang-up doesn't
        // save the call twice.
        hangUp: () =>
          queue.enqueue(ctl, {
            callId,
            transcript: `**你**:这是 ${callId}\n**小明**:好`,
            wallMs: 90_000,
            recording: spool.finish(),
          }),
      }
    },
    saved: () => vi.waitFor(() => expect(queue.snapshot(name)).toEqual([])),
    // The store may get the words a little after they are noted. A test that kills the app waits
    // for this first, or the next start would have nothing to find.
    wordsKept: (callId: string) =>
      vi.waitFor(() => expect(phone.store.get(`tovra.callSave.${name}`)).toContain(`这是 ${callId}`)),
    phases: () => queue.snapshot(name).map(({ callId, phase }) => `${callId} ${phase}`),
    /** The page is gone, in the middle of whatever it does. */
    kill() {
      // The store is cut off before the rest, so nothing set off by the closing is kept. The locks
      // go last: by the time another window gets them, this one can no longer write.
      isOpen = false
      ctl.close()
      locks.close()
    },
  }
}

test.each(['pc-studio', 'pc-older'])(
  'calls that have ended are soon in their conversation on %s',
  async (device) => {
    const app = await openApp(newPhone())
    const calls = [await app.call('call-0001', { device }), await app.call('call-0002', { device })]
    // A set of arrays counts by identity, so its size shows that changes give new snapshots
    // instead of altering the old one in place.
    const seen = new Set<readonly object[]>()
    app.queue.subscribe(() => seen.add(app.queue.snapshot(app.name)))
    // Each call is hung up twice, yet exactly one record per call is expected below.
    for (const call of [...calls, ...calls]) call.hangUp()
    await app.saved()
    expect(seen.size).toBeGreaterThan(5)
    expect(app.queue.outcome('call-0001')).toEqual({ kind: 'saved', audio: true })
    const records = recordsOn(device)
    expect(records.map(({ text }) => /这是 (\S+)/.exec(text)?.[1])).toEqual(['call-0001', 'call-0002'])
    expect(records.map(({ recording }) => recording?.sha256)).toEqual([digest, digest])
    expect(order('callLeases', { device })).toEqual([])
    expect(await app.spools.list()).toEqual([])
  },
)

/** A line on which an order can go astray, or its answer. */
function testLine(ctl: MultiNodeController) {
  // The name picks the order that goes wrong. With isDone the computer still carries it out and
  // only its answer is lost; otherwise the order itself never arrives.
  const next = { name: '', isDone: false }
  for (const way of ['command', 'commandBinary'] as const) {
    // Bound before the spy takes its place; reading the method later would call the spy itself
    // without end.
    const send = ctl[way].bind(ctl) as (...order: unknown[]) => Promise<unknown>
    vi.spyOn(ctl, way).mockImplementation(async (...order: unknown[]) => {
      if (order[0] !== next.name) return send(...order)
      // Cleared before anything is sent, so one order fails and its repetition gets through. An
      // empty name afterwards also proves that the trouble did happen.
      next.name = ''
      if (next.isDone) await send(...order)
      throw new UnconfirmedError('电脑端无响应')
    })
  }
  return next
}

test.each(['pc-studio', 'pc-older'])(
  'whichever order is lost, or its answer, the call is on %s once, with its recording',
  async (device) => {
    const app = await openApp(newPhone())
    const next = testLine(app.ctl)
    // Four orders, each lost once on its way and once on its way back, make eight calls per
    // computer. Both cases look alike to the phone, so a retry must neither leave a gap nor write
    // twice.
    for (const name of ['call.saveRecord', 'call.recordDir', 'fs.stat', 'fs.writeChunk'])
      for (const isDone of [false, true]) {
        const callId = `${name}-${isDone}`
        const call = await app.call(callId, { device })
        Object.assign(next, { name, isDone })
        call.hangUp()
        await app.saved()
        expect(next.name, callId).toBe('')
        const records = recordsOn(device).filter(({ text }) => text.includes(`这是 ${callId}`))
        expect(records, callId).toMatchObject([{ recording: { sha256: digest } }])
      }
    expect(order('callLeases', { device })).toEqual([])
  },
)

test('a call that the app didn’t outlive is saved at its next start, on a phone with its sound', async () => {
  const phone = newPhone()
  const before = await openApp(phone, { isNative: true })
  await before.call('call-0002')
  // Begun second but with a start one minute earlier, so the expected order of the records follows
  // the time of the call and not the order of arrival in the queue.
  await before.call('call-0001', { startedAt: Date.now() - 60_000 })
  await before.wordsKept('call-0001')
  before.kill()

  const after = await openApp(phone, { isNative: true })
  await after.queue.resumeAll(after.ctl)
  await after.saved()
  const records = recordsOn()
  expect(records.map(({ id }) => id)).toEqual(['call-record-call-0001', 'call-record-call-0002'])
  for (const { recording, text } of records) {
    expect(text).toContain('通话因 App 退出而中断')
    expect(recording?.sha256).toBe(digest)
  }
})

test('a recording whose end the app didn’t outlive says that it is missing', async () => {
  const phone = newPhone()
  const before = await openApp(phone, { isNative: true })
  await before.call('call-0001')
  await before.call('call-0002', { sound: new Uint8Array() })
  // Never settles, as when the app dies between hanging up and closing the recording. One call has
  // sound by then and the other has none.
  const recording = new Promise<undefined>(() => {})
  for (const callId of ['call-0001', 'call-0002'])
    before.queue.enqueue(before.ctl, { callId, transcript: '**你**:再见', wallMs: 90_000, recording })
  before.kill()

  const after = await openApp(phone, { isNative: true })
  await after.queue.resumeAll(after.ctl)
  await after.saved()
  const [long, short] = recordsOn()
  expect(long?.recording?.sha256).toBe(digest)
  expect(long?.text).toContain('录音在 0:01:27 处停止：挂断时最后一小段没交出来，没录上')
  // With no sound at all the record keeps its words and says that nothing was recorded, instead of
  // naming a time at which the recording stopped.
  expect(short?.text).toMatch(/再见\n+本次通话未录音：挂断时最后一小段没交出来，没录上$/)
})

test('another window leaves a running call alone, and looks after it once its own window is closed', async () => {
  const phone = newPhone()
  const [first, second] = [await openApp(phone), await openApp(phone)]
  const call = await first.call('call-0001')
  await second.queue.resumeAll(second.ctl)
  // The call belongs to the window that is still open, so the second one doesn't even list it.
  expect(second.phases()).toEqual([])
  call.hangUp()
  await first.saved()
  expect(recordsOn()).toMatchObject([{ recording: { sha256: digest } }])

  await first.call('call-0002')
  await second.queue.resumeAll(second.ctl)
  await first.call('call-0003')
  // The third call began after the second window had looked, so that window has to be told that
  // the list in the store has changed.
  second.queue.othersWrote(`tovra.callSave.${second.name}`)
  await first.wordsKept('call-0002')
  await first.wordsKept('call-0003')
  first.kill()
  // The second window takes over both calls, but their sound was in the memory of the closed page.
  // They fail with their words saved, which makes three records with the first call's.
  await vi.waitFor(() => expect(second.phases()).toEqual(['call-0002 failed', 'call-0003 failed']))
  const [kept, lost] = recordsOn()
  expect(recordsOn()).toHaveLength(3)
  expect(kept?.recording?.sha256).toBe(digest)
  expect(lost?.text).toMatch(/这是 call-0002\n+录音上传失败：网页端的录音只在页面内存里/)

  // There is nothing left to upload, so a retry only clears the call away, and its outcome says
  // that it was saved without audio.
  await second.queue.retry(second.ctl, 'call-0002')
  await second.queue.retry(second.ctl, 'call-0003')
  await second.saved()
  expect(second.queue.outcome('call-0002')).toEqual({ kind: 'saved', audio: false })
})

test('while its computer is away a call waits, and can be given up', async () => {
  const app = await openApp(newPhone())
  const [call, other] = [await app.call('call-0001'), await app.call('call-0002')]
  order('online', { device: 'pc-studio', online: false })
  await vi.waitFor(() => expect(app.ctl.hosts[0]?.online).toBe(false))
  call.hangUp()
  other.hangUp()
  // While a round of saving is running, giving up is refused with a reason. Once the call is
  // paused it is tried, and fails because the computer can't be told.
  expect(await app.queue.abandon(app.ctl, 'call-0001')).toBe(false)
  expect(app.queue.find(app.name, 'call-0001')?.lastError).toBe('正在上传，这一轮结束后才能放弃')
  await vi.waitFor(() => expect(app.phases()).toEqual(['call-0001 paused', 'call-0002 paused']))
  expect(await app.queue.abandon(app.ctl, 'call-0001')).toBe(false)
  expect(app.queue.find(app.name, 'call-0001')?.lastError).toMatch(/^放弃未完成：/)

  order('online', { device: 'pc-studio', online: true })
  // Nobody asks again here: the wish to give up is remembered and carried out once the computer is
  // back, while the other call is saved as usual.
  await app.saved()
  expect(app.queue.outcome('call-0001')).toEqual({ kind: 'abandoned' })
  const [given, saved] = recordsOn().sort((a, b) => a.id.localeCompare(b.id))
  expect(given?.text).toMatch(/录音上传失败：已放弃/)
  expect(saved?.recording?.sha256).toBe(digest)
})

test('a call whose computer was removed can be given up', async () => {
  const app = await openApp(newPhone())
  const call = await app.call('call-0001')
  order('online', { device: 'pc-studio', online: false })
  await vi.waitFor(() => expect(app.ctl.hosts[0]?.online).toBe(false))
  app.ctl.forgetHost('pc-studio')
  call.hangUp()
  await vi.waitFor(() => expect(app.phases()).toEqual(['call-0001 paused']))
  // A removed computer can't mark its record, but that must not keep the call for ever. The
  // recording is deleted and a note tells the user what wasn't done.
  expect(await app.queue.abandon(app.ctl, 'call-0001')).toBe(true)
  expect(app.queue.notes(app.name)).toMatchObject([{ reason: '宿主设备已删除', kind: 'record' }])
  expect([app.phases(), await app.spools.list()]).toEqual([[], []])
})

test('what was said with an assistant in the cloud reaches it after a restart, and can be given up once it is deleted', async () => {
  const { hostDeviceId: device, workspaceId } = order('cloud') as Record<string, string>
  const app = await openApp(newPhone())
  await app.ctl.cloudModuleHosts()
  // The identity is taken when the call begins, before the restart. The call must still reach the
  // workspace after its generation has gone from 1 to 2.
  const call = await app.call('call-0001', { device, cloud: app.ctl.moduleIdentity(device!) })
  const relay = signedInTo(app.ctl)
  const operate = (kind: string) =>
    relay.ask('POST', '/cloud/operations', { as: 'account', body: { kind, workspaceId, requestKey: kind } })
  await operate('restart')
  const list = async () => (await relay.ask('GET', '/cloud/workspaces', { as: 'account' }))?.ok
  await expect.poll(list).toMatchObject({ workspaces: [{ generation: 2, state: 'ready' }] })
  call.hangUp()
  await app.saved()
  expect(recordsOn(device)).toMatchObject([{ recording: { sha256: digest } }])

  const late = await app.call('call-0002', { device, cloud: app.ctl.moduleIdentity(device!) })
  await operate('delete')
  late.hangUp()
  // With the workspace deleted there is nowhere to save the call, so it rests until the user gives
  // it up.
  await vi.waitFor(() => expect(app.phases()).toEqual(['call-0002 paused']))
  expect(await app.queue.abandon(app.ctl, 'call-0002')).toBe(true)
})

test('a try that would come later comes at once when the computer is back', async () => {
  const clock: Clock = {
    ...systemClock,
    // Timers of two seconds or more never fire, and the first wait after a failed try is that
    // long. Another try can therefore come only from resumeAll or from the computer's return.
    after: (ms, action) => (ms < 2000 ? systemClock.after(ms, action) : () => {}),
  }
  const app = await openApp(newPhone(), { more: { clock } })
  const call = await app.call('call-0001')
  order('online', { device: 'pc-studio', online: false })
  await vi.waitFor(() => expect(app.ctl.hosts[0]?.online).toBe(false))
  call.hangUp()
  const attempts = () => app.queue.find(app.name, 'call-0001')?.attempts
  await vi.waitFor(() => expect(attempts()).toBe(1))
  // Tries without a connection don't add up.
  for (let outage = 0; outage < 5; outage++) {
    await app.queue.resumeAll(app.ctl)
    await vi.waitFor(() => expect(attempts()).toBe(1))
    await settled()
  }
  // Five counted tries would have paused the call. It is still at its record with one attempt, so
  // the five rounds without a connection weren't counted.
  expect([attempts(), ...app.phases()]).toEqual([1, 'call-0001 record'])
  order('online', { device: 'pc-studio', online: true })
  await app.saved()
  expect(recordsOn()).toMatchObject([{ recording: { sha256: digest } }])
})

test('nothing is asked of a computer before it is known in which region it is', async () => {
  const app = await openApp(newPhone())
  const call = await app.call('call-0001')
  app.ctl.close()
  call.hangUp()
  await app.ctl.setPreferredNode('intl')
  // Slow answers keep the controller in its connecting state long enough for resumeAll to run in
  // the middle of it.
  order('delay', { ms: 500 })
  const entering = phones.enter(app.ctl, account)
  await vi.waitFor(() => expect(app.ctl.status).toBe('connecting'))
  await app.queue.resumeAll(app.ctl)
  await entering
  order('delay', { ms: 0 })
  await app.saved()
  expect(recordsOn()).toMatchObject([{ recording: { sha256: digest } }])
})

test('where the end of a recording fails, what was recorded is saved', async () => {
  const app = await openApp(newPhone())
  await app.call('call-0001')
  const recording = Promise.reject(new Error('the sound is gone'))
  app.queue.enqueue(app.ctl, { callId: 'call-0001', transcript: '', wallMs: 0, recording })
  // The rejected end must not cost the sound that was already added; the full hash is expected
  // below.
  await app.saved()
  expect(recordsOn()).toMatchObject([{ recording: { sha256: digest } }])
})

test('the computer is kept waiting for a call behind one that takes long', async () => {
  const app = await openApp(newPhone())
  await app.call('call-0001')
  const next = await app.call('call-0002')
  const endless = new Promise<undefined>(() => {})
  app.queue.enqueue(app.ctl, { callId: 'call-0001', transcript: '', wallMs: 0, recording: endless })
  next.hangUp()
  const awaited = () =>
    (order('callLeases', { device: 'pc-studio' }) as { callId: string }[]).map(({ callId }) => callId).sort()
  // The first call never gets past its recording, yet the computer holds a lease for the second
  // one too, so it goes on waiting for both.
  await vi.waitFor(() => expect(awaited()).toEqual(['call-0001', 'call-0002']))
})

test('a recording that can’t be deleted is told of, and deleted later', async () => {
  const app = await openApp(newPhone())
  const call = await app.call('call-0001')
  // This refusal counts as final, so the call fails at once and can then be given up.
  order('refuse', { device: 'pc-studio', method: 'call.saveRecord', error: '会话不存在' })
  call.hangUp()
  await vi.waitFor(() => expect(app.phases()).toEqual(['call-0001 failed']))
  const stuck = vi.spyOn(app.spools, 'delete').mockRejectedValue(new Error('目录还在'))
  // The deletion fails, so the call stays listed with the reason. Giving it up is finished by
  // resumeAll after the deletion works again.
  expect(await app.queue.abandon(app.ctl, 'call-0001')).toBe(false)
  expect(app.queue.find(app.name, 'call-0001')?.lastError).toMatch(/目录还在/)
  stuck.mockRestore()
  await app.queue.resumeAll(app.ctl)
  await app.saved()
  // A note is shown only to the account whose call it is about, and stays until it is dismissed.
  expect(app.queue.notes('somebody else')).toEqual([])
  expect(app.queue.notes(app.name)).toEqual([
    { callId: 'call-0001', peerName: '小明', reason: '会话不存在', kind: 'record' },
  ])
  app.queue.dismissNote('call-0001')
  expect(app.queue.notes(app.name)).toEqual([])
})

test('nothing stays of a call that never took place', async () => {
  const phone = newPhone()
  const app = await openApp(phone)
  await app.call('call-0001')
  await app.queue.takeBack('call-0001')
  await app.queue.resumeAll(app.ctl)
  // The list in the store has to go as well, not just the call in it, so no key may be left.
  expect([app.phases(), phone.store.keys(), await app.spools.list()]).toEqual([[], [], []])
  expect(recordsOn()).toEqual([])
})

test('a recording goes when no account knows its call, but never for want of a readable list', async () => {
  const phone = newPhone()
  const app = await openApp(phone, { isNative: true })
  for (const callId of ['call-0001', 'call-0002']) phone.files.create(callId)
  // The entry names the first recording, and the stray 7 must not make the rest of the list
  // unreadable. The other list is cut off, so it could name any recording; until it is gone even
  // the one that nobody claims must stay.
  phone.store.set('tovra.callSave.ann', JSON.stringify([{ callId: 'call-0001', phase: 'paused' }, 7]))
  phone.store.set('tovra.callSave.bob', '[{"callId":')
  await app.queue.resumeAll(app.ctl)
  // Gives a wrong deletion the time to happen before the list of recordings is checked.
  await settled()
  expect(await phone.files.list()).toEqual(['call-0001', 'call-0002'])
  phone.store.remove('tovra.callSave.bob')

  // A store that holds nothing and refuses to write looks like a phone without calls. That must
  // not be taken as proof that the recordings belong to nobody.
  const store = { get: () => undefined, set: () => false, remove: () => {}, keys: () => [] }
  const forgetful = await openApp(phone, { isNative: true, more: { store } })
  await forgetful.queue.resumeAll(forgetful.ctl)
  await settled()
  expect(await phone.files.list()).toEqual(['call-0001', 'call-0002'])

  await app.queue.resumeAll(app.ctl)
  // Now every list can be read, and only the recording that none of them names is deleted.
  await vi.waitFor(async () => expect(await phone.files.list()).toEqual(['call-0001']))
})

test('a call that follows an unreadable list costs none of the recordings that it named', async () => {
  const phone = newPhone()
  const app = await openApp(phone, { isNative: true })
  phone.files.create('call-0001')
  // Cut off in the middle of the entry. Saving a new call writes this account's list anew, and the
  // recording named in the old text must still be kept after that.
  phone.store.set(`tovra.callSave.${app.name}`, '[{"callId":"call-0001","phase":"up')
  const call = await app.call('call-0002')
  call.hangUp()
  await app.saved()
  await app.queue.resumeAll(app.ctl)
  await settled()
  expect(await phone.files.list()).toEqual(['call-0001'])

  await app.queue.forget(app.name)
  // Forgetting the account clears whatever was still stored for it, including what was kept
  // because of the unreadable list.
  expect(phone.store.keys()).toEqual([])
})

test('calls wait for their account, and those of the next one don’t wait for them', async () => {
  const phone = newPhone()
  const app = await openApp(phone)
  const call = await app.call('call-0001')
  // With the answers held back, the save of the first account is still under way when the next
  // account signs in.
  order('silence', { ms: 60_000 })
  call.hangUp()
  const [mia, ann] = [account, phones.newAccount()]
  app.ctl.close()
  await phones.enter(app.ctl, ann)
  await app.queue.resumeAll(app.ctl)
  expect(app.queue.snapshot(callSaveAccount(app.ctl, phone.store))).toEqual([])
  // The waiting call stays in the list of its own account and doesn't show up for the new one.
  expect(app.phases()).toHaveLength(1)

  order('silence', { ms: 0 })
  app.ctl.close()
  await phones.enter(app.ctl, mia)
  await app.queue.resumeAll(app.ctl)
  await app.saved()
  expect(recordsOn()).toMatchObject([{ recording: { sha256: digest } }])
})

test('an account that was deleted leaves neither calls nor recordings', async () => {
  const phone = newPhone()
  const before = await openApp(phone, { isNative: true })
  await before.call('call-0001')
  before.kill()
  const after = await openApp(phone, { isNative: true })
  // The recording goes along with the list. If only the list went, the sound of a deleted account
  // would stay on the phone.
  await after.queue.forget(before.name)
  expect([phone.store.keys(), await phone.files.list()]).toEqual([[], []])
})
