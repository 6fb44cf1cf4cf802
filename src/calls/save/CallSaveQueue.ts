/*
 * Holds the calls to be saved in a ledger and takes them one at a time through callSaveMachine. A
 * call enters through begin while it is being recorded, noteTranscript keeps its words fresh, and
 * enqueue moves it to 'finalize', where #pump picks it up; resumeAll does the same for calls that
 * were left lying. Entries are changed in place, and #persist then stores the ledger and tells the
 * screens. Account and connection come from the controller last given to #use. #isSaving,
 * #abandoning and #resending keep the asynchronous jobs out of each other's way.
 */
import { type Clock, systemClock } from '#platform/clock.ts'
import { type KeyValueStore, keyValue } from '#platform/keyValue.ts'
import { type Locks, locks } from '#platform/locks.ts'
import { isNativeApp } from '#platform/native.ts'
import { showNativeNotification } from '#platform/plugins/backgroundService.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import type { CloudIdentity } from '#shared/hosts/cloudIdentity.ts'
import type { World } from '#shared/hosts/sessionIds.ts'
import { Listeners } from '#shared/Listeners.ts'
import type { CallSpool, RecordingResult } from '../audio/recording.ts'
import { AwaitedComputers } from './AwaitedComputers.ts'
import { abandonCallSave, abandonProblem } from './abandonCallSave.ts'
import { CallLedger } from './CallLedger.ts'
import type { CallSaveEffects, CallSaveEntry } from './CallSaveEntry.ts'
import { callSaveAccount } from './callSaveAccount.ts'
import { callSaveEffects } from './callSaveEffects.ts'
import { saveErrorText } from './callSaveErrors.ts'
import { callSaveMachine } from './callSaveMachine.ts'
import type { CallSaveOutcome, CallSaveView } from './callSaveOutcome.ts'
import { isRunnable, newCallSaveEntry, resumeCallSavePhase, savedWithAudio } from './callSaveState.ts'
import { writeOwedFailedNote } from './failCallSave.ts'
import { type CallSaveController, takesRecordChanges } from './hostOfCall.ts'
import { LiveRecordings, type SavedSpools } from './LiveRecordings.ts'
import { SaveLeases } from './SaveLeases.ts'
import { SaveNotes } from './SaveNotes.ts'
import { SaveSleeps } from './SaveSleeps.ts'
import { saveReason } from './saveReasons.ts'
import * as callSpools from './spools/callSpools.ts'
import { sweepOrphans } from './sweepOrphans.ts'

/** The words of a running call are written this often: a kill costs no more. */
const transcriptDelayMs = 5000

type Ctl = CallSaveController & Pick<MultiNodeController, 'account' | 'httpAuth' | 'username'>

interface CallToSave extends Pick<CallSaveEntry, 'callId' | 'host' | 'peerName' | 'sessionId' | 'startedAt'> {
  spool: CallSpool
  world?: World | undefined
  cloud?: CloudIdentity | undefined
}

interface EndedCall extends Pick<CallSaveEntry, 'callId' | 'transcript' | 'wallMs'> {
  /** What the end of the recording gives. */
  recording: Promise<RecordingResult | undefined>
  recordingFailure?: string | undefined
}

/**
 * The constructor takes these as one object and falls back to onThisPhone, so the queue itself
 * reaches for no global clock, store or lock.
 */
export interface CallSaveSurroundings {
  store: KeyValueStore
  clock: Clock
  locks: Locks
  spools: SavedSpools
  /** Recordings outlive the app. */
  keepsFiles: boolean
  notify: CallSaveEffects['notify']
}

const onThisPhone: CallSaveSurroundings = {
  store: keyValue,
  clock: systemClock,
  locks,
  spools: {
    count: callSpools.countCallSpool,
    delete: callSpools.deleteCallSpool,
    list: callSpools.listCallSpools,
    readSegment: callSpools.readCallSpoolSegment,
  },
  keepsFiles: isNativeApp,
  notify: (title, body, tag) => void showNativeNotification(title, body, tag),
}

/**
 * Every call whose words or recording aren't on its computer yet. They are brought there one after the other, over
 * outages, sign-outs and new starts of the app.
 */
export class CallSaveQueue {
  readonly #ledger: CallLedger
  readonly #recordings: LiveRecordings
  readonly #leases: SaveLeases
  readonly #sleeps: SaveSleeps
  readonly #notes: SaveNotes
  readonly #computers: AwaitedComputers
  readonly #listeners = new Listeners()
  /**
   * Held in memory only, and longer than the ledger entry: a screen can still ask how a call ended
   * after #remove.
   */
  readonly #outcomes = new Map<string, CallSaveOutcome>()
  readonly #views = new Map<string, readonly CallSaveView[]>()
  /**
   * Calls whose abandoning is under way. Until it ends, a second abandon, a retry and the way out
   * of 'paused' in #resume are barred.
   */
  readonly #abandoning = new Set<string>()
  readonly #resending = new Map<string, Promise<void>>()
  /**
   * The functions that cancel a planned transcript write, by call. A call listed here has a write
   * coming and needs no second timer.
   */
  readonly #lateWrites = new Map<string, () => void>()
  #ctl: Ctl | undefined
  /**
   * One flag for all accounts: after a change of account the next call still waits until the
   * machine has let go of the last one.
   */
  #isSaving = false

  constructor(private readonly parts: CallSaveSurroundings = onThisPhone) {
    const { clock, locks, notify, spools, store } = parts
    this.#ledger = new CallLedger(store, locks, clock)
    this.#recordings = new LiveRecordings(spools)
    // The effects are built anew for each command, so a heartbeat goes through the controller that
    // is current then, not the one from when the lease began.
    this.#leases = new SaveLeases(clock, (entry, ...command) => this.#effects(entry).command(...command))
    this.#sleeps = new SaveSleeps(clock)
    // Field initialisers run before this body, so #changed already exists when it is handed over
    // here.
    this.#notes = new SaveNotes(notify, this.#changed)
    this.#computers = new AwaitedComputers(
      () => this.#entries(this.#account()).map(({ host }) => host),
      () => void (this.#ctl && this.resumeAll(this.#ctl)),
    )
  }

  // What the screens see

  readonly subscribe = this.#listeners.add

  /** Oldest first; the same list until something changes. */
  snapshot = (account: string): readonly CallSaveView[] => {
    const known = this.#views.get(account)
    if (known) return known
    // Shallow copies: a later change to an entry stays out of this list and shows only once
    // #changed has cleared the cached views.
    const view = this.#entries(account).map((entry) => ({
      ...entry,
      ...(this.#abandoning.has(entry.callId) && { abandoning: true as const }),
    }))
    this.#views.set(account, view)
    return view
  }

  find = (account: string, callId: string) => this.snapshot(account).find((entry) => entry.callId === callId)

  outcome = (callId: string) => this.#outcomes.get(callId)

  notes = (account: string) => this.#notes.of(account)

  dismissNote = (callId: string) => this.#notes.dismiss(callId)

  // A call's own course

  /** From now on the call is saved, whatever happens to the app. */
  begin(ctl: Ctl, { cloud, spool, world, ...call }: CallToSave) {
    const account = callSaveAccount(ctl, this.parts.store)
    const { callId, host } = call
    // Registered before the ledger entry, because #resume takes a 'recording' entry without a live
    // recording for a call that was cut short.
    this.#recordings.begin(callId, spool)
    // A second begin for the same call gives it the new spool but leaves the stored entry, with
    // its words and phase, as it is.
    if (!this.#ledger.find(callId)) {
      const entry = newCallSaveEntry({
        ...call,
        account,
        world,
        upsertSupported: cloud !== undefined || takesRecordChanges(ctl, host),
        keptOn: this.parts.keepsFiles ? 'phone' : undefined,
        now: this.parts.clock.now(),
      })
      this.#ledger.add(cloud ? { ...entry, cloud } : entry)
    }
    this.#persist(account)
  }

  /** The call never took place: nothing stays of it. */
  async takeBack(callId: string) {
    const entry = this.#ledger.find(callId)
    // Once enqueue has moved the call on, it did take place and can no longer be taken back.
    if (entry?.phase !== 'recording') return
    this.#remove(entry)
    // What can't be deleted now goes with the next sweep.
    await this.#recordings.discard(callId).catch(() => {})
  }

  noteTranscript(account: string, callId: string, transcript: string) {
    const entry = this.#ledger.find(callId)
    if (entry?.account !== account) return
    entry.transcript = transcript
    const { clock } = this.parts
    // Never goes down, even if the phone's clock is set back: started at 1000 and noted at 61000
    // gives 60000, and a later reading of 51000 (50000) leaves it there.
    if (entry.phase === 'recording') entry.wallMs = Math.max(entry.wallMs, clock.now() - entry.startedAt)
    // The timer isn't pushed back by new words. Words at 0, 1 and 4 seconds lead to one write at 5
    // seconds, which stores the latest text since it lies in the entry already.
    if (this.#lateWrites.has(callId)) return
    const write = () => {
      this.#lateWrites.delete(callId)
      this.#persist(account)
    }
    this.#lateWrites.set(callId, clock.after(transcriptDelayMs, write))
  }

  /** The call has ended: its words and its recording go to the computer. */
  enqueue(ctl: Ctl, { callId, recording, recordingFailure, transcript, wallMs }: EndedCall) {
    const entry = this.#ledger.find(callId)
    if (!entry) {
      console.warn(`[call-save] hang-up for ${callId} has no ledger entry — nothing to save`)
      return
    }
    // A second hang-up finds a later phase and changes nothing, so a save that is already running
    // keeps its place.
    if (entry.phase !== 'recording') return
    // The final words are stored below at once, which makes the planned write needless.
    this.#cancelLateWrite(callId)
    Object.assign(entry, { transcript, wallMs, phase: 'finalize', updatedAt: this.parts.clock.now() })
    if (recordingFailure) entry.recordingFailure = recordingFailure
    this.#recordings.end(callId, recording)
    // Stored with the entry, so that if the app dies before the recording has ended, the next run
    // knows that the end may be missing.
    entry.endIsPending = true
    const isWhole = () => {
      entry.endIsPending = undefined
      this.#persist(entry.account)
    }
    // Cleared on failure too: either way nothing more is coming from the recorder. Passing both
    // handlers also keeps a rejection from going unhandled here.
    recording.then(isWhole, isWhole)
    this.#persist(entry.account)
    this.#use(ctl)
    void this.#pump()
  }

  /** Goes on with everything that rests for want of a connection, and with what an earlier run of the app has left. */
  async resumeAll(ctl: Ctl) {
    this.#use(ctl)
    const account = this.#account()
    if (!account) return
    await this.#ledger.takeOver(account, () => this.#resume(account))
    this.#resume(account)
  }

  /** Another window of the app has stored something: a call that is cut short there is gone on with here. */
  othersWrote = (key: string | undefined) =>
    this.#ledger.heedOthers(key, this.#account(), () => this.#resume(this.#account()))

  #resume(account: string) {
    // The account may have changed while takeOver was awaited; the entries of another account must
    // not be touched then.
    if (account !== this.#account()) return
    const entries = this.#entries(account)
    for (const entry of entries) {
      if (entry.phase === 'done') this.#finish(entry)
      // A call still running in this page has a live recording and is left alone. Without one,
      // nobody will ever call enqueue for it, so it goes to 'finalize' with what was recorded.
      if (entry.phase === 'recording' && !this.#recordings.has(entry.callId)) {
        Object.assign(entry, { interrupted: true, phase: 'finalize' })
      }
      if (entry.phase === 'paused' && !this.#abandoning.has(entry.callId)) resumeCallSavePhase(entry)
      // What failed without a connection says nothing of the tries to come.
      if (isRunnable(entry)) entry.attempts = 0
    }
    const isKept = this.#persist(account)
    for (const entry of entries) {
      // The request was stored before the work began, so an abandoning that was cut off or failed
      // is taken up again here.
      if (entry.abandonRequested) void this.#continueAbandon(entry)
      else if (entry.phase === 'failed' && entry.failedNoteOwed) void this.#resendFailedNote(entry)
    }
    // The sweep goes by the calls the ledger knows, so it is left out when the ledger couldn't be
    // written.
    if (isKept) void this.#sweep()
    void this.#pump()
  }

  // What the user decides

  async retry(ctl: Ctl, callId: string): Promise<void> {
    // An owed failure note may still be on its way and works on the same entry. A failed write is
    // caught in #resendFailedNote, so it doesn't stop the retry.
    await this.#resending.get(callId)
    const entry = this.#ledger.find(callId)
    if (!entry) return
    if (this.#abandoning.has(callId)) {
      console.warn(`[call-save] retry of ${callId} ignored: it is being abandoned`)
      return
    }
    // The user has changed their mind. If the request stayed, the next #resume would go on
    // abandoning the call.
    entry.abandonRequested = undefined
    entry.abandonNoteWritten = undefined
    resumeCallSavePhase(entry, { manual: true })
    this.#persist(entry.account)
    this.#use(ctl)
    void this.#pump()
  }

  /** Gives a recording up; true when nothing is left to be done for it. */
  async abandon(ctl: Ctl, callId: string): Promise<boolean> {
    await this.#resending.get(callId)
    const entry = this.#ledger.find(callId)
    if (!entry || this.#abandoning.has(callId)) return false
    const isResting = entry.phase === 'failed' || entry.phase === 'paused'
    // A call that is being recorded or saved can't be given up under the machine's hands; the user
    // gets a reason instead. A request made earlier passes, whatever the phase is by now.
    if (!isResting && !entry.abandonRequested) {
      entry.lastError = saveReason('正在上传，这一轮结束后才能放弃')
      this.#persist(entry.account)
      return false
    }
    Object.assign(entry, { abandonRequested: true, updatedAt: this.parts.clock.now() })
    this.#persist(entry.account)
    this.#use(ctl)
    return this.#continueAbandon(entry)
  }

  async #continueAbandon(entry: CallSaveEntry): Promise<boolean> {
    const { account, callId } = entry
    // With another account signed in, the stored request simply waits until #resume runs for the
    // right one.
    if (this.#abandoning.has(callId) || this.#account() !== account) return false
    this.#abandoning.add(callId)
    this.#leases.stop(callId)
    this.#persist(account)
    try {
      const { note, reason } = await abandonCallSave(entry, this.#effects(entry))
      this.#outcomes.set(callId, { kind: 'abandoned', ...(reason !== undefined && { recordNote: reason }) })
      // Only here does the computer's record stay silent about the abandoning, and the entry that
      // could show it is about to go, so a note takes its place.
      if (note === 'no-record') this.#notes.noteAbandoned(entry, reason)
      this.#remove(entry)
      return true
    } catch (error) {
      entry.lastError = abandonProblem(entry, error)
      entry.updatedAt = this.parts.clock.now()
      return false
    } finally {
      // Must come before #persist, which has the views rebuilt: otherwise a failed abandoning
      // would still show as running.
      this.#abandoning.delete(callId)
      this.#persist(account)
    }
  }

  #resendFailedNote(entry: CallSaveEntry) {
    const { account, callId } = entry
    if (this.#resending.has(callId)) return
    const sent = writeOwedFailedNote(entry, this.#effects(entry))
      .catch((error: unknown) =>
        console.warn(`[call-save] owed failed-state write for ${callId} threw`, error),
      )
      .then(() => {
        this.#resending.delete(callId)
        this.#persist(account)
      })
    this.#resending.set(callId, sent)
  }

  // Saving

  /** Saves one call after the other, whoever is signed in by then. */
  async #pump() {
    for (;;) {
      const account = this.#account()
      // Asked before the #isSaving check on purpose: a call that arrives while another is being
      // saved gets its lease at once, though this run of the pump then returns.
      const [entry] = this.#waiting(account)
      if (!entry || this.#isSaving) return
      this.#isSaving = true
      // Compares the object, not just the id, so the machine also stops for an entry that was
      // dropped or replaced in the ledger.
      const aborted = () => this.#account() !== account || this.#ledger.find(entry.callId) !== entry
      await callSaveMachine(entry, this.#effects(entry), { aborted }).catch((error: unknown) => {
        // It must not keep the others back.
        Object.assign(entry, { phase: 'paused', lastError: saveErrorText(error) })
      })
      this.#leases.stop(entry.callId)
      if (entry.phase === 'done') this.#finish(entry)
      this.#persist(account)
      // Released only after the result is stored. The loop then reads the account afresh and goes
      // on with whatever is waiting there.
      this.#isSaving = false
    }
  }

  /** The calls that can go on, oldest first. Their computers are kept waiting, also while another call is being saved. */
  #waiting(account: string) {
    const waiting = this.#entries(account).filter(isRunnable)
    this.#leases.stopAllBut(waiting.map(({ callId }) => callId))
    for (const entry of waiting) this.#leases.start(entry)
    return waiting
  }

  #finish(entry: CallSaveEntry) {
    const { callId, landedPath, recordWritten } = entry
    // A call that ends with neither a record nor a landed file has saved nothing and gets no
    // outcome.
    if (recordWritten || landedPath) {
      this.#outcomes.set(callId, { kind: 'saved', audio: savedWithAudio(entry) })
    }
    this.#remove(entry)
  }

  /**
   * Leaves the recording itself alone; takeBack, abandoning and forget each see to its deletion.
   */
  #remove(entry: CallSaveEntry) {
    this.#cancelLateWrite(entry.callId)
    this.#leases.stop(entry.callId)
    this.#ledger.drop(entry)
    this.#persist(entry.account)
  }

  #effects = (entry: CallSaveEntry): CallSaveEffects =>
    callSaveEffects(entry, {
      // Looked up at each use: after a change of account the effects of this entry get no
      // controller, so its data can't go out under another account.
      controller: () => (this.#account() === entry.account ? this.#ctl : undefined),
      recordings: this.#recordings,
      spools: this.parts.spools,
      now: this.parts.clock.now,
      persist: () => void this.#persist(entry.account),
      notify: this.parts.notify,
      sleep: this.#sleeps.sleep,
      log: (text) => console.warn(text),
    })

  #sweep = () =>
    sweepOrphans(this.parts.spools, {
      knownCalls: this.#ledger.allCalls,
      isLive: this.#recordings.has,
      onStuck: (callId, error) => this.#notes.noteOrphan(this.#account(), callId, error),
    })

  /** Forgets an account that was deleted, recordings included. */
  async forget(account: string) {
    await this.#ledger.takeOver(account, () => void this.forget(account))
    const entries = this.#entries(account)
    for (const entry of entries) this.#remove(entry)
    this.#notes.forget(account)
    this.#persist(account)
    this.#ledger.forgetUnreadable(account)
    // The entries are gone by now. One failed deletion rejects the whole, but the others still
    // run.
    await Promise.all(entries.map(({ callId }) => this.#recordings.delete(callId)))
  }

  #entries = (account: string) =>
    this.#ledger.entries(account).sort((one, other) => one.startedAt - other.startedAt)

  #account = () => (this.#ctl ? callSaveAccount(this.#ctl, this.parts.store) : '')

  #use(ctl: Ctl) {
    // Set first, because #account and the hosts that #computers asks for are derived from it.
    // Waking the sleepers last lets a save that is waiting between tries go on at once with this
    // controller.
    this.#ctl = ctl
    this.#computers.follow(ctl)
    this.#sleeps.wake()
  }

  #cancelLateWrite(callId: string) {
    this.#lateWrites.get(callId)?.()
    this.#lateWrites.delete(callId)
  }

  /** False when the phone refuses to keep it; what this run of the app knows still holds. */
  #persist(account: string): boolean {
    const isKept = this.#ledger.write(account)
    if (!isKept) console.warn('[call-save] ledger write failed')
    // Told after a failed write as well, since the entries in memory have changed all the same.
    this.#changed()
    return isKept
  }

  #changed = () => {
    this.#views.clear()
    this.#listeners.tell()
  }
}

/**
 * Shared by the whole page. The timers, leases and #isSaving belong to one instance, so a second
 * queue would save the same calls alongside this one.
 */
export const callSaveQueue = new CallSaveQueue()
