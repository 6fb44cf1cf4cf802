import type { Clock } from '#platform/clock.ts'
import type { MessageEdits } from '../render/message/own/messageEdits.ts'
import type { ConversationBinding } from './ConversationBinding.ts'
import type { PendingUserMessage } from './model.ts'
import { nextStep, type Step } from './nextStep.ts'
import type { RunStore } from './run/RunStore.ts'
import type { LocalQueue } from './sending/LocalQueue.ts'
import type { PendingInsertStore } from './sending/PendingInsertStore.ts'
import type { QueueActions } from './sending/QueueActions.ts'
import type { Sender } from './sending/Sender.ts'
import type { TurnCourier } from './sending/TurnCourier.ts'
import type { TurnRunner } from './sending/TurnRunner.ts'
import type { ColleaguePlace } from './session/ColleaguePlace.ts'
import type { ConversationActions } from './session/ConversationActions.ts'
import type { HistoryPager } from './sync/HistoryPager.ts'
import type { HistorySync } from './sync/HistorySync.ts'
import type { HostHistory, HostRun } from './sync/HostHistory.ts'
import { within } from './waits.ts'

interface FlowParts {
  binding: ConversationBinding
  run: RunStore
  sync: HistorySync
  pager: Pick<HistoryPager, 'refreshArchiveCount'>
  sender: Pick<Sender, 'drainLocalQueue' | 'returns'>
  courier: Pick<TurnCourier, 'redeliverPending' | 'settleBegun'>
  turns: Pick<TurnRunner, 'isBeginning'>
  queues: Pick<QueueActions, 'isCorrecting'>
  actions: Pick<ConversationActions, 'stopAgain' | 'stops'>
  colleague: Pick<ColleaguePlace, 'hasMoved' | 'isOne' | 'snapshot'>
  history: Pick<HostHistory, 'readStatus'>
  localQueue: LocalQueue
  /** Messages that are being rewritten: they wait until that is done. */
  edits: MessageEdits
  pending: PendingInsertStore
  clock: Clock
  isOpen: () => boolean
}

/** Until messages are brought again that the computer didn't take. */
const deliveryRestMs = 3000
const storageMs = 1500
/** What waits for longer has outlived an outage. */
const usualWaitMs = 5000

/** Remembers what is due and takes one step after the other, as `nextStep` says. */
export class ConversationFlow {
  #isHistoryDue = false
  #isRefreshing = false
  #areDeliveriesDue = false
  #isQueueDue = false
  #runToFollow: HostRun | undefined
  /** The catch-up under way; a newer one takes its place. */
  #catchUp: symbol | undefined
  #reading: Promise<void> | undefined
  #isQueueResting = false
  #isDelivering = false
  #areDeliveriesResting = false

  constructor(private readonly parts: FlowParts) {}

  /** `deliveries`: what became of messages may have to be asked again. */
  due({ history = false, deliveries = false, queue = false }) {
    this.#isHistoryDue ||= history
    this.#areDeliveriesDue ||= deliveries
    this.#isQueueDue ||= queue
    this.#advance()
  }

  /** Reads the history and comes back with it, so that whoever asks often never cuts its own answer short. */
  async readHistory() {
    this.due({ history: true })
    await this.#reading
  }

  /** Begins nothing from the queue for a while. */
  restQueue(ms: number) {
    this.#isQueueResting = true
    this.parts.clock.after(ms, () => {
      this.#isQueueResting = false
      this.due({ queue: true })
    })
  }

  #advance() {
    for (let step = this.#next(); step !== 'wait'; step = this.#next()) {
      const taken = this.#take(step)
      if (step === 'refresh' || step === 'catch-up') this.#reading = taken
    }
  }

  #next() {
    const { binding, run, sync, localQueue, pending, edits, turns, queues, colleague, isOpen } = this.parts
    const { held } = localQueue.snapshot()
    const canBegin = localQueue.next(edits.has) !== undefined && !colleague.snapshot().moved
    const areUnconfirmed = pending.unconfirmed.length > 0
    const isRoadTaken = this.#isDelivering || turns.isBeginning
    const isQueueResting = this.#isQueueResting || queues.isCorrecting
    return nextStep({
      isOpen: isOpen(),
      isInReach: binding.reach === 'there',
      run: run.phase,
      hasRunToFollow: this.#runToFollow !== undefined,
      // What came during a refresh may not be in it, so the next one follows.
      isHistoryDue: this.#isHistoryDue && !(this.#isRefreshing && run.phase === 'followed'),
      isHistoryKnown: this.#catchUp === undefined && !sync.snapshot().failed,
      areDeliveriesDue:
        !isRoadTaken && (this.#areDeliveriesDue || (areUnconfirmed && !this.#areDeliveriesResting)),
      isQueueDue: this.#isQueueDue && !isQueueResting && !held && canBegin && !isRoadTaken && !areUnconfirmed,
    })
  }

  async #take(step: Exclude<Step, 'wait'>) {
    const { sync, sender } = this.parts
    switch (step) {
      case 'deliver':
        await this.#deliver()
        break
      case 'refresh':
        this.#isHistoryDue = false
        this.#isRefreshing = true
        await sync.refresh()
        this.#isRefreshing = false
        this.due({})
        break
      case 'catch-up':
        this.#isHistoryDue = false
        await this.#catchUpWithHost()
        break
      case 'follow':
        await this.#follow()
        break
      case 'drain':
        this.#isQueueDue = false
        await sender.drainLocalQueue()
    }
  }

  async #deliver() {
    const { actions, courier, clock } = this.parts
    const asksAgain = this.#areDeliveriesDue
    this.#areDeliveriesDue = false
    this.#isDelivering = true
    if (this.#isPlaceDoubtful) await this.#returnFromOldPlace()
    if (actions.stops.unheard.length > 0) await this.#stopFirst()
    const isDone = await courier.redeliverPending({ asksAgain })
    this.#isDelivering = false
    this.#areDeliveriesResting = !isDone
    if (!isDone) {
      clock.after(deliveryRestMs, () => {
        this.#areDeliveriesResting = false
        this.due({})
      })
    }
    this.due({})
  }

  /** A colleague may have moved while messages waited. */
  get #isPlaceDoubtful() {
    const { clock, colleague, pending } = this.parts
    const hasWaited = ({ at = 0 }: PendingUserMessage) => clock.now() - at > usualWaitMs
    return colleague.isOne && (!pending.isLoaded || pending.undelivered.some(hasWaited))
  }

  /** Where the colleague no longer works, what waited would begin a blank conversation. */
  async #returnFromOldPlace() {
    const { clock, colleague, pending, sender } = this.parts
    if (!(await colleague.hasMoved())) return
    await within(pending.load(), storageMs, clock)
    for (const { id } of pending.undelivered) sender.returns(id)
  }

  /** What the user wrote after a stop mustn't join the very run that the computer doesn't know to be stopped. */
  async #stopFirst() {
    const { actions, history } = this.parts
    const status = await history.readStatus()
    if (status) await actions.stopAgain(status.inProgress ? status.runId : '')
  }

  async #catchUpWithHost() {
    const { run, sync, pager, pending, courier, actions } = this.parts
    const number = Symbol('catch-up')
    this.#catchUp = number
    this.#runToFollow = undefined
    const wasRunning = run.running
    const hadFailed = sync.snapshot().failed
    const status = await sync.syncConversation()
    if (this.#catchUp !== number) return
    this.#catchUp = undefined
    if (status?.inProgress && run.stoppedRunIds.has(status.runId)) void actions.stopAgain(status.runId)
    else if (status?.inProgress) this.#runToFollow = status
    else if (status && !sync.snapshot().failed) courier.settleBegun()
    const answersAgain = hadFailed && !sync.snapshot().failed
    this.due({
      queue: wasRunning && !run.running,
      deliveries: answersAgain && pending.undelivered.length > 0,
    })
    void pager.refreshArchiveCount()
  }

  async #follow() {
    const { run, sync, courier } = this.parts
    const found = this.#runToFollow
    this.#runToFollow = undefined
    if (!found) return
    const outcome = await sync.follow(found)
    if (outcome === 'ended' && !sync.snapshot().failed) courier.settleBegun()
    this.due({
      history: outcome === 'goesOn' || (outcome === 'lost' && !run.running) || sync.snapshot().failed,
      queue: outcome === 'ended',
    })
  }
}
