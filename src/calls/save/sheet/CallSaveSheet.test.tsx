/*
 * CallSaveSheet is rendered in a real browser on top of a queue that the tests steer. They change
 * its entries, notes and outcomes, tell its listeners, and then look at the chip, the notes and
 * the sheet, or at what the queue was asked to do. Texts are expected in Chinese, as no test sets
 * another language.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { Changes } from '#relay/changes.ts'
import { MultiNodeController } from '#relay/multiNodeController.ts'
import { Listeners } from '#shared/Listeners.ts'
import { announce } from '#ui/announce.ts'
import type { CallSaveNote, CallSaveOutcome, CallSaveView } from '../callSaveOutcome.ts'
import { newCallSaveEntry } from '../callSaveState.ts'
import { CallSaveSheet } from './CallSaveSheet.tsx'

// Lets the tests see what is announced, and that progress isn't.
vi.mock('#ui/announce.ts', () => ({ announce: vi.fn() }))

// A test that fails between faking and restoring the timers would otherwise leave the next ones
// with a clock that stands still.
afterEach(() => void vi.useRealTimers())

/** Says what it is told to say, and remembers what it was asked to do. */
class TestQueue {
  entries: readonly CallSaveView[] = []
  left: readonly CallSaveNote[] = []
  readonly #outcomes = new Map<string, CallSaveOutcome>()
  readonly #listeners = new Listeners()

  retry = vi.fn(async () => {})
  abandon = vi.fn(async () => true)
  subscribe = this.#listeners.add
  snapshot = () => this.entries
  notes = () => this.left
  outcome = (callId: string) => this.#outcomes.get(callId)

  /**
   * Replaces the array instead of changing it, then tells, so the view takes the new list.
   */
  dismissNote = (callId: string) => {
    this.left = this.left.filter((note) => note.callId !== callId)
    this.#listeners.tell()
  }

  /**
   * Takes the place of all entries: a call that isn't named here has left the queue.
   */
  show(...entries: CallSaveView[]) {
    this.entries = entries
    this.#listeners.tell()
  }

  /**
   * The outcome has to be there before the entry goes, because AccountSaves asks for it as soon as
   * it hears that the call has left.
   */
  saved(callId: string) {
    this.#outcomes.set(callId, { kind: 'saved', audio: true })
    this.show(...this.entries.filter((entry) => entry.callId !== callId))
  }
}

/**
 * The numbers show up in the sheet: 760 seconds are 12m40s, and 36,480,000 bytes are 34.8 MiB,
 * shown as 35 MB.
 */
const call = (peerName: string, about: Partial<CallSaveView>): CallSaveView => ({
  ...newCallSaveEntry({
    account: 'mia',
    callId: `call-${peerName}`,
    host: 'desk',
    peerName,
    sessionId: 's1',
    startedAt: 0,
    upsertSupported: true,
  }),
  finalized: true,
  pcmBytes: 36_480_000,
  seconds: 760,
  ...about,
})

/**
 * The entries are set before rendering, so they are there from the first snapshot and not news.
 * The chip is a locator, looked up anew at each use, so it can be asked for before it exists and
 * after it has gone.
 */
async function shown(...entries: CallSaveView[]) {
  const queue = new TestQueue()
  queue.entries = entries
  const screen = await render(<CallSaveSheet ctl={new MultiNodeController()} queue={queue} />)
  return { queue, screen, chip: screen.getByRole('button', { name: '助理' }) }
}

test('nobody is told of a call that goes on', async () => {
  const { queue, chip } = await shown(call('助理', { phase: 'recording' }))
  await expect.element(chip).not.toBeInTheDocument()
  expect(document.documentElement.style.getPropertyValue('--chip-room')).toBe('')
  // The same call goes from recording to upload; 18,240,022 of 36,480,000 bytes make 50%.
  queue.show(call('助理', { phase: 'upload', ackedBytes: 18_240_022 }))
  await expect.element(chip).toHaveTextContent('正在保存通话录音 · 助理 · 50%')
  // A busy chip has no ref that tells news, so its changing percentage stays silent.
  expect(announce).not.toHaveBeenCalled()
  expect(document.documentElement.style.getPropertyValue('--chip-room')).toBe('56px')
})

test('an open sheet ends with the news that all is saved, and doesn’t come back by itself', async () => {
  const { queue, screen, chip } = await shown(call('助理', { phase: 'attach' }))
  await chip.click()
  const sheet = screen.getByRole('dialog', { name: '通话录音保存' })
  await expect.element(sheet).toHaveTextContent('12m40s · 35 MB')
  // Comes before the call is saved, so that the timer which ends the news is set on the fake
  // clock; only these two functions are faked.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  queue.saved('call-助理')
  await expect.element(sheet.getByText('通话录音已保存')).toBeVisible()
  await expect.element(chip).toHaveTextContent('通话录音已保存 · 助理')
  // As long as AccountSaves shows what was saved; then no chip is left, and the sheet closes with
  // it.
  vi.advanceTimersByTime(3000)
  vi.useRealTimers()
  await expect.element(sheet).not.toBeInTheDocument()
  await expect.element(chip).not.toBeInTheDocument()
  // A later call brings the chip back but not the sheet, since the opened state was cleared when
  // the chip went.
  queue.show(call('助理', { phase: 'attach' }))
  await expect.element(chip).toBeVisible()
  await expect.element(sheet).not.toBeInTheDocument()
})

test('what has failed can be tried again or given up; a note stays until it is read', async () => {
  const { queue, screen, chip } = await shown(
    call('助理', { phase: 'failed', failure: '磁盘已满', lastError: '磁盘已满' }),
  )
  await expect.element(chip).toBeVisible()
  expect(vi.mocked(announce).mock.lastCall).toEqual(['通话录音保存失败 · 助理'])
  // Setting the field tells nobody; the show call after it does, with the entries unchanged.
  queue.left = [{ callId: 'call-old1', peerName: '', reason: 'busy', kind: 'orphan' }]
  queue.show(...queue.entries)
  await expect.element(screen.getByText('手机上有一份通话录音删不掉：busy')).toBeVisible()
  await screen.getByRole('button', { name: '知道了' }).click()
  await expect.element(screen.getByText('手机上有一份通话录音删不掉：busy')).not.toBeInTheDocument()

  await chip.click()
  await screen.getByRole('button', { name: '重试' }).click()
  const discard = screen.getByRole('button', { name: '放弃录音' })
  await discard.click()
  // Cancelling the question must leave the recording alone, so abandon is checked before the
  // second try.
  await page.getByRole('button', { name: '取消' }).click()
  expect(queue.abandon).not.toHaveBeenCalled()
  await discard.click()
  await page.getByRole('alertdialog').getByRole('button', { name: '放弃录音' }).click()
  // The order goes out only after the answer has been awaited, a little later than the click.
  await vi.waitFor(() => expect(queue.abandon).toHaveBeenCalled())
  expect(queue.retry).toHaveBeenCalledExactlyOnceWith(expect.anything(), 'call-助理')
  expect(queue.abandon).toHaveBeenCalledExactlyOnceWith(expect.anything(), 'call-助理')
})

test('a recording that is being given up takes no other order', async () => {
  const given = call('助理', { phase: 'failed', failure: '磁盘已满' })
  const { queue, screen, chip } = await shown(given)
  await chip.click()
  const retry = screen.getByRole('button', { name: '重试' })
  await expect.element(retry).toBeVisible()
  // The phase is still failed here, so it is the abandoning flag alone that takes both buttons
  // away.
  queue.show({ ...given, abandoning: true })
  await expect.element(retry).not.toBeInTheDocument()
  await expect.element(screen.getByRole('button', { name: '放弃录音' })).not.toBeInTheDocument()
})

test('whoever signs in next hears nothing of the calls of the one before', async () => {
  const queue = new TestQueue()
  // Each account has a call of its own, under another name, so that a leftover of the first can be
  // told from the second.
  const all = { mia: [call('助理', { phase: 'attach' })], ben: [call('阿磊', { phase: 'attach' })] }
  const ctl = {
    changes: new Changes(),
    account: '',
    username: 'mia' as keyof typeof all,
    httpAuth: () => ({ base: 'https://relay.example.org', token: 'token' }),
  }
  // Answers by account, unlike the snapshot of TestQueue, which it replaces below.
  const snapshot = (account: string) => all[account as keyof typeof all] ?? []
  const screen = await render(
    <CallSaveSheet ctl={ctl as unknown as MultiNodeController} queue={Object.assign(queue, { snapshot })} />,
  )
  await screen.getByRole('button', { name: '助理' }).click()
  await expect.element(screen.getByRole('dialog')).toBeVisible()
  // The new name is seen only when changes tells; the other account then gets a fresh component,
  // with its sheet closed.
  ctl.username = 'ben'
  ctl.changes.tell()
  await expect.element(screen.getByRole('button', { name: '阿磊' })).toBeVisible()
  await expect.element(screen.getByText(/助理/)).not.toBeInTheDocument()
  await expect.element(screen.getByRole('dialog')).not.toBeInTheDocument()
})
