/*
 * Plays an account's telephone calls against its clock. A placed call goes to the head of the list
 * and gets a loop of its own, which waits until the call is due, moves it on beat by beat, then
 * plans a retry and reports. Cancelling a call or moving its time reaches that loop through the
 * call's dial, which it reads again after each wait.
 */
import type { Account } from '../../core/account.ts'
import type { Clock } from '../../core/clock.ts'
import { stateOf } from '../../core/stateOf.ts'
import { CallStory } from './CallStory.ts'
import { type Outcome, PhoneCall, type Wish } from './PhoneCall.ts'
import { questionReport, resultReport } from './reports.ts'

const receiptMs = 4000
const timerMs = 1000
/** How long it takes until somebody does or says the next thing. */
const beatMs = 2500

const isWorthAnotherTry = (outcome?: Outcome) =>
  outcome === 'no_answer' || outcome === 'busy' || outcome === 'powered_off'

/** Places an account's telephone calls, and tells the computers that asked for them what came of them. */
export class PhoneService {
  readonly #calls: PhoneCall[] = []
  /** Callees act by themselves; otherwise only orders make them. */
  areCalleesAwake = true

  constructor(
    private readonly account: Account,
    private readonly clock: Clock,
  ) {}

  /** The newest first. */
  get calls(): readonly PhoneCall[] {
    return this.#calls
  }

  /**
   * Runs #play up to its first wait before it returns, so a call that isn't scheduled has already
   * been placed by then.
   */
  place(wish: Wish, before?: PhoneCall) {
    const call = new PhoneCall(wish, this.clock, this.account.name, before)
    this.#calls.unshift(call)
    void this.#play(call)
    return call
  }

  forget(call: PhoneCall) {
    this.#calls.splice(this.#calls.indexOf(call), 1)
  }

  /**
   * #play stops without a word once a call is cancelled, so the report has to go out from here.
   */
  cancel(call: PhoneCall) {
    call.cancel()
    call.wish.report(resultReport(call.view))
  }

  async #play(call: PhoneCall) {
    const { clock } = this
    const { dial } = call
    // Waits at most timerMs at a time, so that a cancellation or an earlier scheduledAt is soon
    // noticed.
    while (dial.status === 'scheduled' && dial.scheduledAt! > clock.now())
      await clock.wait(Math.min(timerMs, (dial.scheduledAt! - clock.now()) * clock.speed))
    if (dial.status === 'cancelled') return
    call.place()
    const story = new CallStory(call, clock)
    let asked: string | undefined
    while (call.isOn) {
      await clock.wait(beatMs)
      story.beat(this.areCalleesAwake)
      const question = dial.pendingQuestion?.id
      // A question can stay pending over several beats; comparing ids reports it once.
      if (question && question !== asked) call.wish.report(questionReport(dial))
      asked = question
    }
    await clock.wait(receiptMs)
    call.confirm()
    // Comes before the report, so that call.next is set when the view is read.
    this.#planNext(call)
    call.wish.report(resultReport(call.view))
  }

  #planNext(call: PhoneCall) {
    const { attempt, outcome, retryPlan } = call.dial
    // With times at 2, attempts 1 and 2 may be followed by another and attempt 3 may not: three
    // calls in all.
    if (!retryPlan || attempt > retryPlan.times || !isWorthAnotherTry(outcome)) return
    const scheduledAt = this.clock.now() + (retryPlan.afterSec * 1000) / this.clock.speed
    call.next = this.place({ ...call.wish, scheduledAt }, call)
  }
}

export const phoneServiceOf = stateOf(
  (account: Account) => new PhoneService(account, account.computers[0]!.clock),
)
